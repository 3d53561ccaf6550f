// Games saved between two missions, and the dialogs for it over the map.
#include "formats/data/names.h"
#include "platform/classic/campaign_screens.h"
#include "platform/data/save_slots.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <iterator>

namespace vyr::platform {

// The dialog's saveFunction ends up here. The save is made from house, mission, difficulty and
// title, with no battle in it, so it is refused away from the map; error then tells why.
bool CampaignScreens::saveToSlot(int slot, const std::string& title, std::string& error) {
    if (stack.empty() || stack.back() != "GLOBE") {
        error = "not on the territory map";
        return false;
    }
    const game::SaveMeta meta = campaignSaveMeta(house, mission, settings_.skirmishDifficulty, title);
    if (!writeSaveSlot(slot, game::writeCampaignSaveFile(meta), error)) return false;
    const auto index = static_cast<std::size_t>(house);
    sounds.push_back({std::string(formats::names::kAdvisorPrefixes[index]) + "GAMESAVED", true});
    SDL_Log("Saved the territory map (%s, mission %d) to %s", kHouseNames[index], mission,
            slotPath(slot).c_str());
    return true;
}

// Difficulty is clamped here, house and mission by openGlobe, so a save with numbers out of range
// still opens a map.
void CampaignScreens::openSaved(const game::SaveMeta& meta) {
    settings_.skirmishDifficulty = std::clamp(meta.difficulty, 0, 2);
    openGlobe(meta.house, meta.territoryMission);
}

void CampaignScreens::openDialog(const std::string& name) {
    // Built on first use and then kept; setData drops it, as it was set up with the old folder and
    // texts.
    if (!dialog_) {
        dialog_ = std::make_unique<InGamePages>(renderer_, ui_, settings_);
        dialog_->setup(dataDir_, catalog_ ? &catalog_->gameText : nullptr, false, "", "");
        dialog_->saveFunction = [this](int slot, const std::string& title, std::string& error) {
            return saveToSlot(slot, title, error);
        };
    }
    dialog_->canSave = !savesDir().empty();
    dialog_->openDialog(name);
    dialogOpen_ = !dialog_->stack.empty();
}

CampaignAction CampaignScreens::drawDialog(bool smooth) {
    drawGlobeBelow();
    const InGameRequest request = dialog_->frame(smooth);
    std::ranges::move(dialog_->sounds, std::back_inserter(sounds));
    // Moved-from entries stay in the list, so without this they would be passed on again in the
    // next frame.
    dialog_->sounds.clear();
    if (request.kind == InGameRequest::Kind::Notice)
        return {.kind = CampaignAction::Kind::Notice, .text = request.text};
    // A notice has returned above with the dialog still open; any other request closes it, and
    // LoadSlot alone is handed on.
    dialogOpen_ = request.kind == InGameRequest::Kind::None && !dialog_->stack.empty();
    if (request.kind != InGameRequest::Kind::LoadSlot) return {};
    return {.kind = CampaignAction::Kind::LoadSlot, .slot = request.slot};
}

} // namespace vyr::platform
