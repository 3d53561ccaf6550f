// The map of territories between two missions: it fades in, shows what the last one changed, land by land,
// and then points at the lands that can be attacked.
#include "formats/data/names.h"
#include "platform/classic/campaign_screens.h"
#include "platform/data/save_slots.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

constexpr double kStep = 1.0 / 30, kMostBacklog = 0.5; // seconds
constexpr int kShown = 32;                             // of counter_: opaque
constexpr int kStageWidth = 640, kStageHeight = 400;
constexpr int kPointerWidth = 72, kPointerHeight = 70;
constexpr int kAttackCursor = 2;

// Counters run a little past kShown before a phase turns, to 36 in the fade-in and 34 in a reveal,
// so the value is capped; a counter of 16 gives 0.5.
float opacity(int counter) {
    return static_cast<float>(std::min(counter, kShown)) / kShown;
}

} // namespace

// house and mission are set before setStack, because that leads to enterGlobe, which builds the
// map's state from them. The clamps keep house usable as an index into the tables of three and
// mission within 1 to 9.
void CampaignScreens::openGlobe(int ofHouse, int next) {
    house = std::clamp(ofHouse, 0, 2);
    mission = std::clamp(next, 1, 9);
    setStack({"MAINMENU", "GLOBE"});
}

bool CampaignScreens::onGlobe() const {
    return !stack.empty() && stack.back() == "GLOBE" && !dialogOpen_ && !moviePending_;
}

// Starts the show from the beginning; enter() calls it when the map comes to the top of the stack,
// so coming back to the map plays the changes again.
void CampaignScreens::enterGlobe() {
    phase_ = Phase::FadeIn;
    counter_ = 0;
    step_ = -1;
    clock_ = 0;
    mapDirty_ = true;
    globe_ = game::globeState(table_, house, mission);
    reveal_ = game::revealOrder(table_, globe_, house, mission);
    // shown_ is what rebuildMap paints. A changed land stays nobody's there until stepGlobe has
    // faded it in.
    for (std::size_t i = 0; i < shown_.size(); ++i)
        shown_[i] = globe_.changed[i] ? game::kNobody : globe_.owner[i];
}

// Skips the show: the lands get their final owners, and drawGlobe draws the pointers from its next
// frame on.
void CampaignScreens::finishGlobe() {
    shown_ = globe_.owner;
    phase_ = Phase::Done;
    counter_ = kShown;
    mapDirty_ = true;
}

// One thirtieth of a second of the show. The map fades in by 4 a step, from 0 to 36 in nine steps;
// a land by 2, from 0 to 34 in seventeen; the step after that turns to what comes next.
void CampaignScreens::stepGlobe() {
    if (phase_ == Phase::FadeIn) {
        if (counter_ <= kShown) {
            counter_ += 4;
        } else {
            phase_ = Phase::Reveal;
            step_ = -1;
            // Past kShown, so that the first step of the reveal skips the fade and goes straight
            // to the first land; step_ of -1 says that there is none to settle yet.
            counter_ = kShown + 1;
        }
    } else if (phase_ == Phase::Reveal) {
        if (counter_ <= kShown) {
            counter_ += 2;
            return;
        }
        // The land that has faded in goes over into the map. This runs again on each step that
        // waits for speech below, and the comparison keeps the map from being rebuilt each time.
        if (step_ >= 0) {
            const auto land = static_cast<std::size_t>(reveal_[static_cast<std::size_t>(step_)].region - 1);
            mapDirty_ = mapDirty_ || shown_[land] != globe_.owner[land];
            shown_[land] = globe_.owner[land];
        }
        // Also true at once when nothing is to be revealed: -1 + 1 is not below the empty list's
        // size of 0.
        if (step_ + 1 >= std::ssize(reveal_)) {
            phase_ = Phase::Speech;
            return;
        }
        if (const std::string& speech = reveal_[static_cast<std::size_t>(step_ + 1)].speech;
            !speech.empty()) {
            // Returning before ++step_ holds the next land back until the last voice is silent; a
            // land without speech does not wait.
            if (speechBusy) return;
            sounds.push_back({speech, true});
        }
        ++step_;
        counter_ = 0;
    } else if (phase_ == Phase::Speech && !speechBusy) {
        phase_ = Phase::Done;
    }
}

// Pictures are named by the owner's initial and the territory's number, counted from 1. Null for
// an owner outside the three houses.
const render::UiImage* CampaignScreens::regionPicture(int territory, int owner) {
    if (owner < 0 || owner > 2) return nullptr;
    return originalUi_.imageIn("Regions", formats::names::kHouseInitials[static_cast<std::size_t>(owner)] +
                                              std::to_string(territory));
}

// Paints the lands into one texture of the stage's size, so that a frame draws a single picture.
// If the texture can't be made, mapDirty_ stays set and the next frame tries again.
void CampaignScreens::rebuildMap() {
    if (!map_) {
        map_.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_TARGET,
                                     kStageWidth, kStageHeight));
        if (!map_) return;
        SDL_SetTextureBlendMode(map_.get(), SDL_BLENDMODE_BLEND);
    }
    SDL_SetTextureScaleMode(map_.get(), mapSmooth_ ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST);
    const render::RenderTargetGuard target(renderer_, map_.get());
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 0);
    SDL_RenderClear(renderer_);
    if (const render::UiImage* land = originalUi_.image("torvmap"))
        ui_.image(land->texture.get(), {0, 0, kStageWidth, kStageHeight});
    for (int territory = 1; territory <= game::kTerritories; ++territory) {
        const auto index = static_cast<std::size_t>(territory - 1);
        const game::StagePoint origin = game::kTerritoryShapes[index].origin;
        UilView::picture(ui_, {}, regionPicture(territory, shown_[index]), static_cast<float>(origin.x),
                         static_cast<float>(origin.y));
    }
    mapDirty_ = false;
}

void CampaignScreens::drawPointers(const game::CampaignRecord& record) {
    static constexpr std::array kPictures{"VLpoint", "MKpoint", "IVpoint"};
    const render::UiImage* strip = originalUi_.image(kPictures[static_cast<std::size_t>(house)]);
    if (!strip) return;
    const int frames = std::max(strip->width / kPointerWidth, 1);
    // Fourteen pictures a second: at 250 ms a strip of seven shows number 3. frames is at least 1,
    // so a strip narrower than one picture can't lead to a division by zero.
    const auto frame = static_cast<int>(7 * SDL_GetTicks() / 500 % static_cast<std::uint64_t>(frames));
    const SDL_FRect from{static_cast<float>(kPointerWidth * frame), 0, kPointerWidth, kPointerHeight};
    for (std::size_t choice = 0; choice < record.choiceRegion.size(); ++choice) {
        if (record.choiceRegion[choice] == 0) continue;
        game::StagePoint place{record.pointerX[choice], record.pointerY[choice]};
        // A record that gives no place for the pointer, 0 and 0, takes the one that belongs to the
        // region.
        if (place == game::StagePoint{}) place = game::regionPointerPos(record.choiceRegion[choice]);
        const SDL_FRect to{stage_.x + static_cast<float>(place.x) * stage_.scale,
                           stage_.y + static_cast<float>(place.y) * stage_.scale, from.w * stage_.scale,
                           from.h * stage_.scale};
        SDL_RenderTexture(renderer_, strip->texture.get(), &from, &to);
    }
}

CampaignAction CampaignScreens::drawGlobe(const formats::UilPage& page) {
    const std::uint64_t now = SDL_GetTicksNS();
    // enter() sets lastTicks_ to 0, so the first frame counts no time. A long gap, as after a
    // dialog, is cut to half a second, about fifteen steps.
    if (lastTicks_ == 0) lastTicks_ = now;
    clock_ = std::min(clock_ + static_cast<double>(now - lastTicks_) / 1e9, kMostBacklog);
    lastTicks_ = now;
    for (; clock_ >= kStep; clock_ -= kStep) stepGlobe();

    const bool smooth = settings_.graphics != Settings::kOriginalLook;
    if (mapSmooth_ != smooth) {
        mapSmooth_ = smooth;
        mapDirty_ = true;
    }
    if (mapDirty_) rebuildMap();
    UilOverrides changes;
    UilView::backgrounds(originalUi_, ui_, page, stage_, changes);
    const SDL_FRect whole{stage_.x, stage_.y, kStageWidth * stage_.scale, kStageHeight * stage_.scale};
    ui_.image(map_.get(), whole, phase_ == Phase::FadeIn ? opacity(counter_) : 1);
    // The land being revealed lies over the map with rising opacity. Its owner comes from globe_,
    // as shown_ gets it when the fade is over.
    if (phase_ == Phase::Reveal && step_ >= 0 && step_ < std::ssize(reveal_)) {
        const int territory = reveal_[static_cast<std::size_t>(step_)].region;
        const auto index = static_cast<std::size_t>(territory - 1);
        const game::StagePoint origin = game::kTerritoryShapes[index].origin;
        UilView::picture(ui_, stage_, regionPicture(territory, globe_.owner[index]),
                         static_cast<float>(origin.x), static_cast<float>(origin.y), opacity(counter_));
    }
    const game::CampaignRecord& record = table_.at(house, mission);
    if (phase_ == Phase::Done) drawPointers(record);
    if (savesDir().empty()) changes.disabled.insert("save");
    const std::string clicked = view_.draw(originalUi_, ui_, page, stage_, changes, nullptr);

    // A land can be chosen at once, also while the map still fades in.
    const int choice = game::choiceAt(table_, house, mission,
                                      static_cast<int>(std::floor((ui_.mouseX - stage_.x) / stage_.scale)),
                                      static_cast<int>(std::floor((ui_.mouseY - stage_.y) / stage_.scale)));
    if (choice >= 0) cursor = kAttackCursor;
    // A button of the page goes before a land beneath it.
    if (const formats::UilWidget* widget = clicked.empty() ? nullptr : page.find(clicked))
        return run(widget->commands());
    if (choice >= 0 && ui_.tapped()) {
        ++ui_.activations;
        return run({"LoadMission " + record.choiceMission[static_cast<std::size_t>(choice)]});
    }
    if (!std::exchange(ui_.back, false)) return {};
    const formats::UilWidget* cancel = page.find("cancel");
    return cancel ? run(cancel->commands()) : back();
}

// The map as it is, below another page.
void CampaignScreens::drawGlobeBelow() {
    const formats::UilPage* page = originalUi_.page(pageFile("GLOBE"));
    if (!page) return;
    UilOverrides changes;
    UilView::backgrounds(originalUi_, ui_, *page, stage_, changes);
    if (mapDirty_) rebuildMap();
    ui_.image(map_.get(), {stage_.x, stage_.y, kStageWidth * stage_.scale, kStageHeight * stage_.scale});
    if (savesDir().empty()) changes.disabled.insert("save");
    changes.passive = true;
    // A view of its own, so that view_ keeps its state for the page on top, which may be drawn in
    // the same frame.
    UilView().draw(originalUi_, ui_, *page, stage_, changes, nullptr);
}

} // namespace vyr::platform
