// What lies over the battlefield: messages, the end of the game, the panels and their tooltips.
#include "platform/session/session.h"
#include "render/cells.h"
#include "render/drawing.h"
#include "render/frame_probe.h"
#include "render/hud/phone_hud.h"
#include "render/text/translate.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using render::rgba;
using render::tr;

namespace {

// Lays text and panels over the finished battlefield picture. drawMessages() and drawEndPicture()
// keep to the field, while drawHud() sets house and language first and then either gives the phone
// layout its own drawing or builds the desktop panels, with the tooltips last so that they lie on
// top. Sizes follow the density or the skin's scale, and the desktop panels take the output to the
// right of fieldWidth. The radar's fade is counted in frames and lives in radarOffFrames_ from one
// frame to the next.
constexpr int kRadarFadeFrames = 64;

} // namespace

void Session::drawMessages() {
    float x = 12 * density, y = skin_->px(22) + skin_->px(8), right = static_cast<float>(fieldWidth);
    if (phoneLayout) {
        x = (minimapRect.w > 0 ? minimapRect.x + minimapRect.w : phone.safeRect.x) + 8 * density;
        y = phoneHud_->bar.y + phoneHud_->bar.h + 6 * density;
        right = phoneHud_->drawer.w > 0 ? phoneHud_->tab.x : phone.safeRect.x + phone.safeRect.w;
    }
    // The width a line may take, with a margin before the panels or the phone's drawer tab.
    const float room = right - x - 8 * density;
    const auto draw = [&](std::string_view words) {
        text_->draw(words, x, y, rgba(240, 225, 190), density, true);
        y += static_cast<float>(text_->lineHeight() + 3) * density;
    };
    for (const MessageLine& message : messages) {
        std::string_view rest = message.text;
        while (text_->width(rest, density) > room) { // goes on in the next line, not under the panels
            std::size_t end = rest.rfind(' ');
            // Steps back from space to space until the head fits. With room for seven letters of
            // equal width, "aaa bbb ccc" breaks after "bbb". The test for 0 must come first,
            // because end - 1 would wrap around and the search would start again from the end.
            while (end != 0 && end != std::string_view::npos &&
                   text_->width(rest.substr(0, end), density) > room)
                end = rest.rfind(' ', end - 1);
            // With no space left to break at, the rest is drawn whole, even if it is too wide.
            if (end == 0 || end == std::string_view::npos) break;
            draw(rest.substr(0, end));
            // Drops the space as well, so the next line starts with a word. Each pass shortens the
            // rest, which is what ends the loop.
            rest.remove_prefix(end + 1);
        }
        draw(rest);
    }
}

void Session::drawEndPicture() {
    const End end = endState();
    if (end == End::Running) return;
    // Inside the classic frame the picture grows with that frame's zoom; elsewhere it is three
    // times its size, scaled by density.
    const float scale = classicOn() ? camera.zoom : 3 * density, middle = static_cast<float>(fieldWidth) / 2,
                top = static_cast<float>(fieldHeight) / 3;
    // Without a clip the renderer would keep the battlefield's for the panels that follow.
    const render::ClipGuard field(renderer_, {0, 0, fieldWidth, fieldHeight});
    const auto remember = [&](float w, float h) {
        // endPicture_ is kept in the coordinates that toScreen() gives, which need not be those
        // drawn in here.
        const SDL_FPoint from = toScreen(middle - w / 2, top), to = toScreen(middle + w / 2, top + h);
        endPicture_ = {from.x, from.y, to.x - from.x, to.y - from.y};
    };
    const int frame = end == End::Won ? 49 : 50;
    // A missing sprite, or one without a colour picture, falls through to the words below, which
    // take the same place.
    if (const render::Sprite* picture = uiSprites_->get(frame, -1, false); picture && picture->colour) {
        const float w = static_cast<float>(picture->width) * scale,
                    h = static_cast<float>(picture->height) * scale;
        const SDL_FRect place{middle - w / 2, top, w, h};
        remember(w, h);
        // The level suits the scale, but the target rectangle comes from the sprite's base size,
        // so the choice of level does not change the size on screen.
        SDL_RenderTexture(renderer_, picture->level(scale).colour, nullptr, &place);
        return;
    }
    const char* text = end == End::Won ? "MISSION ACCOMPLISHED" : "MISSION FAILED";
    remember(text_->width(text, scale), static_cast<float>(text_->lineHeight()) * scale);
    text_->draw(text, middle - text_->width(text, scale) / 2, top, rgba(255, 200, 90), scale, true);
}

void Session::drawHud(Ui&) {
    using render::Sidebar;
    const render::FrameProbe::Scope scope("hud");
    // House and language are set before any panel is drawn, for both layouts, since the panels
    // share the skin and the translated words.
    skin_->setHouse(ownSide().house);
    render::setUiLanguage(settings_.textLanguage());
    if (phoneLayout) {
        renderPhoneUi();
        if (tacticalPause && !paused)
            drawTacticalPauseMark(phone.safeRect.x + phone.safeRect.w / 2,
                                  phoneHud_->bar.y + phoneHud_->bar.h + 8 * density, skin_->textScale);
        return;
    }
    const bool special = sidebar_->tab == Sidebar::Tab::Special;
    // Handed over before drawBlock() so that the block shows this frame's pulse; the sidebar gets
    // its queue rule ahead of its own draw in the same way.
    panel_->upgradePulse = upgradePulse();
    panel_->drawBlock(*world, side, static_cast<int>(input.mode),
                      special && sidebar_->section == Sidebar::Upgrades,
                      special && sidebar_->section == Sidebar::Starport, input.x, input.y);
    drawMinimap();
    sidebar_->extendedQueue = ruleExtendedQueue();
    const float top = skin_->px(render::CommandPanel::kBlockHeight), left = static_cast<float>(fieldWidth);
    sidebar_->draw(
        {left, top, static_cast<float>(outputWidth) - left, static_cast<float>(outputHeight) - top}, *world,
        side, input.x, input.y);
    panel_->drawTopBar(*world, side, input.x, input.y);
    if (tacticalPause && !paused)
        drawTacticalPauseMark(static_cast<float>(fieldWidth) / 2,
                              skin_->px(22) + skin_->px(classicPeek() ? 26 : 8), skin_->textScale);
    if (!over() && !paused && !config_.previewFlag) drawTooltips();
}

void Session::drawMinimap() {
    const render::FrameProbe::Scope scope("minimap");
    if (minimapNavigate() || radarOn()) {
        // 0 means the map is showing, so the next loss of radar starts its fade from the
        // beginning. Navigation can show the map without radar, and rebuild() is then told that
        // the radar is off.
        radarOffFrames_ = 0;
        // Its dots take longer than that from cell to cell, and each new picture costs an upload.
        if (frames_ % 4 == 1) minimap_->rebuild(*world, side, !radarOn());
        skin_->fill(minimapRect, rgba(4, 4, 4));
        const std::vector<SDL_FPoint> outline = in3d() ? viewFootprint3d() : std::vector<SDL_FPoint>();
        minimap_->draw(minimapRect, camera, fieldWidth, fieldHeight, 1, true, in3d() ? &outline : nullptr);
        return;
    }
    radarOffFrames_ = std::max(radarOffFrames_, 1);
    // The first frame without radar gives 1/64, the 32nd gives one half and the 64th the full
    // fade.
    const float fade = static_cast<float>(std::min(radarOffFrames_, kRadarFadeFrames)) / kRadarFadeFrames;
    skin_->radarOff(minimapRect, fade, tr("RADAR OFFLINE"));
    // Stops at 65, so a long time without radar cannot overflow the counter.
    if (radarOffFrames_ <= kRadarFadeFrames) ++radarOffFrames_;
}

void Session::drawTooltips() {
    if (touchInput) return; // a finger's menu covers the place
    const auto w = static_cast<float>(outputWidth), h = static_cast<float>(outputHeight);
    // The sidebar answers for its whole area: even where it has no tooltip to show, nothing behind
    // it is asked.
    if (sidebar_->contains(input.x, input.y))
        return sidebar_->drawTooltip(input.x, input.y, *world, side, w, h);
    if (const auto lines = panel_->tooltipAt(input.x, input.y, *world, side); !lines.empty())
        return skin_->tooltip(lines, input.x, input.y, w, h);

    // The name of a building under a pointer that has nothing else to do.
    if (input.leftHeld || input.rightHeld || input.rotating || input.placing >= 0 || cheatPlacing() ||
        input.mode != PointerMode::None || !onBattlefield(input.x, input.y))
        return;
    float worldX = 0, worldY = 0;
    screenToWorld(input.x, input.y, worldX, worldY, true);
    const int x = render::cellOfPixel(worldX), y = render::cellOfPixel(worldY);
    int owner = 0, slot = 0;
    // The map test comes first, as the pointer can lie beyond the edge. Unexplored cells stay
    // silent, or the tooltip would give away buildings the viewed side has not found.
    if (!world->onMap(x, y) || unexplored(x, y)) return;
    if (const game::Building* building = world->buildingAt(x, y, owner, slot))
        skin_->tooltip(
            {{sidebar_->buildingName(*world, static_cast<int>(building->type)), rgba(240, 190, 100)}},
            input.x, input.y, static_cast<float>(fieldWidth), h);
}

void Session::drawTacticalPauseMark(float centreX, float top, float textSize) {
    const char *title = tr("PAUSED"), *hint = touchInput ? tr("Orders run when the game resumes")
                                                         : tr("Orders run when the game resumes (Space)");
    const float titleW = skin_->textW(title, 2 * textSize, true), titleH = skin_->textH(2 * textSize),
                hintW = skin_->textW(hint, textSize), hintH = skin_->textH(textSize);
    // The wider of the two lines sets the box. With a title 40 high and a hint 20 high, the sides
    // get 24, top and bottom 10 and the gap 6, so the box is 40 + 6 + 20 + 20 = 86 high.
    const float padX = std::round(0.6f * titleH), padY = std::round(0.25f * titleH),
                gap = std::round(0.3f * hintH), w = std::max(titleW, hintW) + 2 * padX;
    // Whole pixels keep the thin outline sharp, and its width is at least 1 however small the text
    // is.
    const SDL_FRect box{std::round(centreX - w / 2), std::round(top), std::round(w),
                        std::round(titleH + gap + hintH + 2 * padY)};
    skin_->fill(box, rgba(0, 0, 0, 165));
    skin_->outline(box, render::withAlpha(skin_->accent, 220), std::max(1.0f, std::round(textSize)));
    skin_->label(title, std::round(centreX - titleW / 2), box.y + padY, rgba(255, 236, 200), 2 * textSize,
                 true);
    skin_->label(hint, std::round(centreX - hintW / 2), box.y + padY + titleH + gap, rgba(220, 205, 175),
                 textSize);
}

} // namespace vyr::platform
