// The main menus of the original look: the older game's own pages, drawn from its layout files, with what
// this program adds to them. Settings have no copy here: a page shows them, and every change goes back at
// once.
//
// The functions are grouped by the file that defines them, the members by the pages that use them.
#pragma once

#include "formats/text/translations.h"
#include "platform/classic/page_stack.h"
#include "platform/data/game_data.h"
#include "platform/data/game_start.h"
#include "platform/data/save_slots.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {
class CommunityProgress;
struct CommunityCampaign;
} // namespace vyr::formats
namespace vyr::game {
struct ScoreInput;
} // namespace vyr::game

namespace vyr::platform {

struct Catalog;
struct CommunityRow;
struct MissionInfo;
struct SkirmishMap;

// What the player chose in a frame, for the menu that owns these pages.
struct OriginalMenuAction {
    enum class Kind {
        None,
        Quit,
        Campaign,         // the choice of a house
        CampaignMission,  // named by `mission`
        Skirmish,         // with `start`
        LoadSlot,         // `index`
        CustomMission,    // `index` in the catalogue's list, like the next
        CommunityMission, // as part of the community campaign `campaign`
        Network,          // `index` 1: over the internet
        DataFolder,
        Graphics,
        ArtPack,
    };

    Kind kind = Kind::None;
    GameStart start;
    std::string mission;
    int index = -1;
    int campaign = -1;
    int playAs = -1; // side; else the mission's own
};

class OriginalMenus : public UilPageStack {
public:
    // ---------------------------------------------------------------- original_menus.cpp

    using UilPageStack::UilPageStack;

    // Catalogue and progress are not owned; their contents may change.
    void setData(const std::string& dataDir, const Catalog& catalog,
                 const formats::CommunityProgress& progress);
    OriginalMenuAction frame(bool phone = false); // as large as the screen allows
    bool hasMainPage();                     // without its layout no page can be reached, and none be left
    bool openByName(std::string_view name); // for pictures and tests; false: no such page
    std::string musicTrack() const;         // empty: none

    // ---------------------------------------------------------------- skirmish_pages.cpp

    void openScore(const game::ScoreInput& score);

    // ---------------------------------------------------------------- mission_pages.cpp

    void openCustomMissions(int row);

    // ---------------------------------------------------------------- community_pages.cpp

    // Tab 0 campaigns, 1 maps and missions. "Back" leads to the houses if the player came from there.
    void openCommunity(int tab, int row, bool fromHouses = false);
    void openCommunityCampaign(int campaign, int row); // row -1: the mission to play next

private:
    using Kind = OriginalMenuAction::Kind;

    // ---------------------------------------------------------------- original_menus.cpp

    const formats::UilPage* page(const std::string& name) override;
    bool special(const std::string& name) override;
    void enter(const std::string& name, UilState& state) override;
    void overrides(const std::string& name, UilOverrides& changes) override;
    void command(const std::string& page, std::string_view word, const std::string& argument) override;
    void widgetEvent(const std::string& page, const UilEvents& events, UilState& state) override;
    void drawExtra(const std::string& page, const UiStage& stage, bool top) override;
    std::string escapeButton(const std::string& page) override;
    void stackEmpty() override;

    void enterSaves(UilState& state);
    void loadSelected();

    // ---------------------------------------------------------------- skirmish_pages.cpp

    void enterSkirmish(UilState& state);
    void showChoices(UilState& state) const; // check boxes of which one is on
    void skirmishEvent(const UilEvents& events, UilState& state);
    void skirmishOverrides(UilOverrides& changes);
    const SkirmishMap* selectedMap(); // null: none
    void startSkirmish();
    void drawScore(const UiStage& stage);

    // ---------------------------------------------------------------- settings_pages.cpp

    void enterSettings(UilState& state) const;
    void settingsEvent(const UilEvents& events, UilState& state);
    void labelPictureButtons(UilOverrides& changes);
    void settingsOverrides(UilOverrides& changes);
    void cycleGraphics();
    void enterLanguages(UilState& state);
    void describeLanguage(UilState& state);
    void languageOverrides(UilOverrides& changes);
    void applyLanguageRow();
    void cycleRussianText();

    // ---------------------------------------------------------------- mission_pages.cpp

    void missionsOverrides(UilOverrides& changes);
    void enterCustomMissions(UilState& state);
    void describeCustomMission(UilState& state) const;
    void customMissionOverrides(UilOverrides& changes);
    void startCustomMission();
    void startMission(Kind kind, int mission);
    void playAsOverrides(const std::string& page, UilOverrides& changes);
    const MissionInfo* playAsMission(const std::string& page); // null: none is selected
    // For the list beside a list of missions
    void addLines(UilList& info, const std::string& text, float width, bool dimmed = false) const;
    void describeMission(UilList& info, const MissionInfo& mission, const std::string& map,
                         const std::string& state, const std::string& briefing) const;
    static void selectRow(UilList& list, int row); // the nearest there is, and shows it

    // ---------------------------------------------------------------- community_pages.cpp

    void enterCommunity(const std::string& page, UilState& state);
    void describeCommunity(const std::string& page, UilState& state);
    void communityOverrides(const std::string& page, UilOverrides& changes);
    void showCommunityTab(int tab);
    void openCommunityRow();
    void startCommunityMission();
    const formats::CommunityCampaign* openedCampaign() const; // null: none
    std::vector<CommunityRow> campaignRows() const;           // of the opened campaign

    // ---------------------------------------------------------------- credits.cpp

    void findCredits();
    void drawCredits(const UiStage& stage, bool top);

    // -------------------------------------------------------------------------------------------------------

    std::string dataDir_;
    const Catalog* catalog_ = nullptr; // set by setData, which comes before anything else; like the next
    const formats::CommunityProgress* progress_ = nullptr;
    OriginalMenuAction action_;                     // of this frame
    std::map<std::string, formats::UilPage> built_; // the program's own pages, made on first use

    std::vector<SaveSlot> saveSlots_; // rows of the load page
    std::vector<std::string> musicTracks_;
    std::string musicRequest_;                // a track, or "-" for silence; empty: the page's own
    formats::lang::Availability languageHas_; // of the selected language

    // Missions
    int customMissionRow_ = 0;
    std::vector<PlayAsOption> playAs_;
    std::string playAsMission_; // that they belong to
    int playAsIndex_ = 0;

    // Community campaigns
    int communityTab_ = 0;
    std::array<int, 2> communityRows_{}; // selected on each tab
    int campaign_ = 0;                   // that is open
    int campaignRow_ = -1;               // -1: the mission to play next

    struct ScoreRow {
        std::string name;
        int house = 0, colour = 0;
        std::array<std::int64_t, 5> counts{}; // in the order of the columns
        std::int64_t score = 0;
    };
    std::vector<ScoreRow> scoreRows_; // the best first

    std::vector<std::string> credits_;
    double creditsScroll_ = 0;                       // stage units
    std::uint64_t creditsTick_ = 0, creditsEnd_ = 0; // ms: of the last frame, of the last line
};

} // namespace vyr::platform
