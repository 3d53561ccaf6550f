/*
 * Draws one example picture, or the text that stands in for it, and stacks such cards in a column
 * that compares an option's present value with a neighbouring one. The column asks
 * GraphicsPreviews for each picture and passes it straight to drawPreviewCard. Its small helpers
 * share the running height y, so the order of their calls is the layout from top to bottom.
 */
#include "platform/previews/preview_cards.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

namespace vyr::platform {

using render::tr;

void drawPreviewCard(Ui& ui, const SDL_FRect& rect, const GraphicsPreviews::Picture& picture,
                     std::string_view title, std::string_view message, float scale) {
    ui.fill(rect, 0xff05080c);
    if (picture.texture) {
        const auto w = static_cast<float>(std::max(picture.width, 1)),
                   h = static_cast<float>(std::max(picture.height, 1));
        // The smaller ratio keeps the whole picture inside: 640 x 400 in a card of 320 x 300 gives
        // min(0.5, 0.75), so it is drawn at 320 x 200 with 50 free above and below.
        const float fit = std::min(rect.w / w, rect.h / h);
        ui.image(picture.texture,
                 {rect.x + (rect.w - w * fit) / 2, rect.y + (rect.h - h * fit) / 2, w * fit, h * fit});
    } else {
        ui.gradient(rect, 0xff1a2a3a, 0xff090f16);
        std::string text(message.empty() ? tr("Preview unavailable") : message);
        // Zero to three dots, one more every 400 ms, starting again after 1.6 seconds.
        if (picture.rendering) text = tr("Rendering preview") + std::string(SDL_GetTicks() / 400 % 4, '.');
        SDL_FRect below{rect.x + 0.05f * rect.w, rect.y + 0.66f * rect.h, 0.9f * rect.w, 0.32f * rect.h};
        // Measured before anything is placed, because a long text pushes both itself and the title
        // up. In a card 200 high the box has 64; a text of 80 gives a lift of 16, and the lower
        // edge stays where it was.
        const float height = ui.wrapped(text, {0, 0, below.w, 1000}, 0, scale, 0, false).height,
                    lift = std::max(height - below.h, 0.0f);
        below.y -= lift;
        below.h += lift;
        const float large = 2.6f * scale;
        const bool bold = std::exchange(ui.bold, true);
        ui.text(title, rect.x + rect.w / 2, rect.y + 0.4f * rect.h - lift - ui.textHeight(large) / 2,
                0xff467096, large, Align::Centre);
        ui.bold = bold;
        ui.wrapped(text, below, theme::kDim, scale);
    }
    ui.outline(rect, theme::kEdge);
}

void customPreviewColumn(Ui& ui, GraphicsPreviews& previews, const Settings& settings,
                         const PictureProbe& probe, const SDL_FRect& rect, float scale) {
    const float line = ui.textHeight(scale) + 4;
    // Leaves room for two cards, three lines of text and the gaps. With rect 320 x 500 and a line
    // of 20, the height is min(217, 200) = 200 and the width 320.
    const float height = std::min((rect.h - 3 * line - 6) / 2, rect.w * 10 / 16), width = height * 16 / 10;
    float y = rect.y;
    const auto text = [&](const std::string& words, Colour colour) {
        ui.text(ui.ellipsize(words, rect.w, scale), rect.x, y, colour, scale);
        y += line;
    };
    const auto card = [&](const Settings& shown, PreviewShot shot) {
        drawPreviewCard(ui, {rect.x + (rect.w - width) / 2, y, width, height}, previews.picture(shown, shot),
                        "", "", scale);
        y += height + 5;
    };
    const auto hint = [&](const char* words) {
        ui.wrapped(tr(words), {rect.x, y, rect.w, rect.y + rect.h - y}, theme::kDim, scale);
    };
    if (probe.option == PictureOption::None) {
        text(tr("Your settings"), theme::kAccent);
        card(settings, PreviewShot::Overview);
        return hint("Point at an option to compare its values here.");
    }
    const PreviewShot shot = previewShotFor(probe.option);
    const Comparison both = previewComparison(settings, probe.option, probe.direction);
    const std::string heading =
        std::string(tr(pictureOptionLabel(probe.option))) + " - " + tr("preview: standard scene");
    const float fits = ui.fitScale(heading, {0, 0, rect.w, line}, {scale, 0.9f * scale, 0.8f * scale});
    ui.text(ui.ellipsize(heading, rect.w, fits), rect.x, y, theme::kAccent, fits);
    y += line;
    text(render::trf("%s: %s", tr("Now"), pictureOptionValue(settings, probe.option).c_str()), theme::kText);
    card(both.now, shot);
    // The second card would only repeat the first, so the hint takes its place.
    if (previews.samePicture(both.now, both.stepped, shot))
        return hint("No visible change with the current graphics mode.");
    text((probe.direction < 0 ? "< " : "> ") + pictureOptionValue(both.stepped, probe.option), theme::kTitle);
    card(both.stepped, shot);
}

} // namespace vyr::platform
