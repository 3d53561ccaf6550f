// Pages by name, for pictures and tests.
#include "platform/classic/campaign_screens.h"
#include "platform/classic/original_menus.h"
#include "platform/data/community_text.h"
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/imports.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/net_pages.h"
#include "platform/menu/welcome_page.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace vyr::platform {

namespace {

// A tab of -1 leaves the page's current tab alone.
struct Name {
    std::string_view name;
    MenuPage page;
    int tab = -1; // of a page with tabs
};
// Looked up by the whole name. One page may have several names, and an empty name means the main
// page.
constexpr Name kNames[]{
    {"", MenuPage::Main},
    {"main", MenuPage::Main},
    {"difficulty", MenuPage::Difficulty},
    {"campaign", MenuPage::Campaign},
    {"house", MenuPage::Campaign},
    {"missions", MenuPage::Missions, 0},
    {"missions-v", MenuPage::Missions, 0},
    {"missions-m", MenuPage::Missions, 1},
    {"missions-i", MenuPage::Missions, 2},
    {"custom", MenuPage::CustomMissions},
    {"community", MenuPage::Community, 0},
    {"community-maps", MenuPage::Community, 1},
    {"skirmish", MenuPage::Skirmish},
    {"options", MenuPage::Options, 0},
    {"options-general", MenuPage::Options, 0},
    {"options-controls", MenuPage::Options, 1},
    {"options-rules", MenuPage::Options, 2},
    {"graphics", MenuPage::Graphics},
    {"datadir", MenuPage::DataDir},
    {"load", MenuPage::Load},
    {"movies", MenuPage::Movies},
};

// The number at a place of the name, 0 without one.
int numberAt(std::string_view name, std::size_t place) {
    // from_chars stops at the first character that is no digit and leaves the number alone if
    // there is none: "briefing-v4-as2" gives 4 at place 10, "custom-end" gives 0 at place 7.
    int number = 0;
    if (place < name.size()) std::from_chars(name.data() + place, name.data() + name.size(), number);
    return number;
}

} // namespace

// The data folder's page in a state made up for pictures.
bool Menu::openMadeUpImport(std::string_view name) {
    // Filled in for the two failures only. For the other names errorKind keeps its initial value,
    // and the check at the end then shows no error.
    ImportResult failed;
    failed.message = "Not a usable installer: NSIS: (preview)";
    failed.sourceBytes = 312'000'000;
    if (name == "datadir-damaged") {
        failed.errorKind = static_cast<std::int32_t>(formats::nsis::ErrorKind::Truncated);
    } else if (name == "datadir-notinstaller") {
        failed.errorKind = static_cast<std::int32_t>(formats::nsis::ErrorKind::NotInstaller);
    } else if (name == "datadir-progress") {
        imports_->madeUp = {"Torvana Fenwright Edition 1.0.exe",
                            "Torvana/data/GAMESFX/S06V1-07.aud",
                            0.42f,
                            6123,
                            14003,
                            false};
    } else if (name == "datadir-nocutscenes") {
        imports_->madeUpCutscenes = 0;
    } else {
        // Left before open, so an unknown name changes no page.
        return false;
    }
    open(MenuPage::DataDir);
    // After open, so that the error appears on the page just opened.
    if (failed.errorKind != 0) imports_->showError(failed);
    return true;
}

// A preset is chosen as well, where it can be; "custom-5" points at the fifth picture option.
bool Menu::openGraphics(std::string_view name) {
    // The order must be that of Settings::GraphicsPreset, because the index is cast to it.
    constexpr std::array<std::string_view, 4> kPresets{"original", "enhanced", "3d", "3d-classic"};
    const auto* preset = std::ranges::find(kPresets, name);
    // openByName has already cut off "graphics-". A name that starts with "custom" is not in the
    // list, so find gives its end, index 4.
    if (preset == kPresets.end() && !name.starts_with("custom")) return false;
    const auto index = static_cast<int>(preset - kPresets.begin()); // 4: custom
    // The first two presets can always be applied, the 3D ones only with the model pack. Without
    // it the page still opens and points at the preset, while the settings stay. Index 4 applies
    // nothing.
    if (index < 2 || (index < 4 && Settings::modelPackInstalled()))
        settings_.applyPreset(static_cast<Settings::GraphicsPreset>(index));
    open(MenuPage::Graphics);
    shownPreset_ = index;
    // Both get the same huge value, so that the position is not beyond the known height before the
    // page has been measured.
    if (name == "custom-end") graphicsScroll_ = graphicsHeight_ = 1e6f;
    // None of the preset names has a digit at place 7, so they give 0 and leave shownOption_
    // alone, as "custom-end" does.
    if (const int option = numberAt(name, 7); option > 0 && option < kPictureOptions)
        shownOption_ = static_cast<PictureOption>(option);
    return true;
}

// Opens the page of that name and tells whether there is one. Prefixes come first and are passed
// on to the parts that know them; then the original look, the table and the names that need a
// mission or campaign are tried. The order matters, as a name goes to the first that takes it.
bool Menu::openByName(const std::string& name) {
    if (name.starts_with("datadir-")) return openMadeUpImport(name);
    if (name.starts_with("artpack") || name.starts_with("updates")) return downloads_->openByName(name);
    if (name.starts_with("multiplayer") || name.starts_with("lobby") || name == "mp-result")
        return net_->openPreview(name);
    if (name.starts_with("welcome")) return welcome_->openByName(name);
    if (name.starts_with("graphics-")) return openGraphics(std::string_view(name).substr(9));
    // In the original look its pages come before the table. In any other look they are asked only
    // for names the table lacks, and only with a data folder. If original_ refuses, the search
    // goes on below.
    const auto* known = std::ranges::find(kNames, name, &Name::name);
    // Some pages have the same name in every look.
    if ((originalLook() || (known == std::end(kNames) && !dataDir_.empty())) &&
        original_->openByName(name.empty() ? "main" : name)) {
        page = MenuPage::Original;
        return true;
    }
    if (known != std::end(kNames)) {
        // The tab is set before open, so the page opens with it.
        if (known->tab >= 0) {
            if (known->page == MenuPage::Missions) houseTab_ = known->tab;
            if (known->page == MenuPage::Community) communityTab_ = known->tab;
            if (known->page == MenuPage::Options) optionsTab_ = known->tab;
        }
        open(known->page);
        // The table's "missions" names mean the tabs of the houses; "missions-e" below sets this
        // to true instead, also after open.
        rodededTab_ = false;
        return true;
    }
    if (name == "house-confirm" || name == "quit-campaign" || name.starts_with("campaign-map") ||
        name.starts_with("briefing-original") || name.starts_with("score")) {
        page = MenuPage::Campaign;
        return campaign_->openByName(name);
    }
    // "briefing-v4-as2": mission 4 as side 2.
    if (name == "briefing" ||
        (name.starts_with("briefing-v") && name.size() > 10 && name[10] >= '0' && name[10] <= '9')) {
        if (name != "briefing") {
            // The number goes into the first house's selection as it stands, so "briefing-v4"
            // selects row 4, counted from 0. A bare "briefing" keeps the current house and row.
            houseTab_ = 0;
            selected_[0] = numberAt(name, 10);
        }
        openBriefing(false, false);
        // Fills playAs_ for the chosen mission. This has to come first, as its size limits the
        // side below.
        if (const MissionInfo* mission = selectedMission()) refreshPlayAs(*mission);
        // The number follows the three characters of "-as". The inner max keeps the upper limit at
        // 0 when playAs_ is empty, since clamp needs its limits in order.
        if (const std::size_t as = name.find("-as"); as != std::string::npos)
            playAsIndex_ =
                std::clamp(numberAt(name, as + 3), 0, std::max(static_cast<int>(playAs_.size()) - 1, 0));
        return true;
    }

    // The briefing of a row of a community campaign
    const auto openRow = [&](int campaign, int row) {
        const auto& campaigns = catalog_.communityCampaigns;
        // A campaign that is not there, or one without rows, is refused before anything is stored.
        if (campaign < 0 || campaign >= std::ssize(campaigns)) return false;
        const std::vector<CommunityRow> rows =
            communityRows(catalog_, campaigns[static_cast<std::size_t>(campaign)], communityProgress_);
        if (rows.empty()) return false;
        communityCampaign_ = campaign;
        // A row past the end becomes the last one: with five rows, 9 gives 4.
        communityRow_ = std::clamp(row, 0, static_cast<int>(rows.size()) - 1);
        // The selection is set before openBriefing, so the briefing is that of the row's mission.
        selected_[static_cast<std::size_t>(List::Custom)] =
            rows[static_cast<std::size_t>(communityRow_)].mission;
        openBriefing(true, true);
        return true;
    };
    if (name == "community-briefing") return openRow(0, 0);
    if (name == "community-campaign") {
        communityCampaign_ = 0;
        // There is no break, so the last campaign with arcs is taken, or the first of all if none
        // has any.
        for (std::size_t i = 0; i < catalog_.communityCampaigns.size(); ++i)
            if (catalog_.communityCampaigns[i].arcs > 0) communityCampaign_ = static_cast<int>(i);
        communityRow_ = -1;
        open(MenuPage::CommunityCampaign);
        return true;
    }
    // All names below belong to this one campaign; without it they open nothing.
    const int own = rodededCampaignIndex();
    if (own < 0) return false;
    if (name == "missions-e") {
        communityCampaign_ = own;
        communityRow_ = -1;
        open(MenuPage::Missions);
        rodededTab_ = true;
        return true;
    }
    if (name.starts_with("briefing-e")) {
        rodededTab_ = true;
        // "briefing-e" has ten characters, so "briefing-e3" gives row 3 and the bare name row 0.
        return openRow(own, numberAt(name, 10));
    }
    if (name == "emperor") {
        openRodededCampaign();
        return true;
    }
    if (!name.starts_with("emperor-briefing")) return false;
    // "emperor-briefing" has 16 characters and a dash follows: "emperor-briefing-2" gives row 2.
    // Without a number it is row 0.
    const int row = numberAt(name, 17);
    if (!originalLook()) return openRow(own, row);
    // First the campaign's page, then the row on it; the other way round the page would be opened
    // over the briefing.
    openRodededCampaign(); // whose page has the briefings
    original_->openCommunityCampaign(own, row);
    return true;
}

} // namespace vyr::platform
