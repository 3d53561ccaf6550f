// The campaign of the three houses: choice of a house, the map of territories, briefing and films, the start
// of a mission, the score after it, and games saved between two missions. The older game's layouts bring the
// way through it, as commands of their buttons.
//
// campaign_screens.cpp holds the pages and their commands, campaign_globe.cpp the map of territories,
// campaign_score.cpp the score page, campaign_saves.cpp the dialogs over the map.
#pragma once

#include "game/missions/campaign.h"
#include "game/missions/score.h"
#include "game/saves/save_file.h"
#include "platform/base/settings.h"
#include "platform/classic/in_game_pages.h"
#include "platform/classic/page_view.h"
#include "platform/data/catalog.h"
#include "platform/data/game_start.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

namespace vyr::platform {

class Movies;

// What a frame asks of the menu.
struct CampaignAction {
    enum class Kind {
        None,
        MainMenu,
        LoadPage,    // the menu's own
        LoadSlot,    // `slot`
        Mercenaries, // the community's campaigns
        Start,       // `start`
        Credits,
        Rodeded, // the program's own campaign
        Notice,  // `text`
    };

    Kind kind = Kind::None;
    GameStart start = {};
    std::string text = {};
    int slot = -1;
};

class CampaignScreens {
public:
    // ---------------------------------------------------------------- campaign_screens.cpp

    CampaignScreens(SDL_Renderer* renderer, Ui& ui, Settings& settings);
    ~CampaignScreens(); // ends text input

    void setData(const std::string& dataDir, const Catalog* catalog); // not owned, may be null
    void openHouseSelect();
    void openMission(const std::string& name); // "V1V1": its film and briefing
    bool openByName(const std::string& name);  // pages for pictures and tests; false: not known
    // On a phone the pages are as large as the screen allows, instead of a whole number of times their size.
    CampaignAction frame(bool phone = false);

    // ---------------------------------------------------------------- campaign_globe.cpp

    void openGlobe(int house, int mission);
    bool onGlobe() const; // and nothing over it

    // ---------------------------------------------------------------- campaign_score.cpp

    // The score of a game, with the house and the mission that comes next.
    void openScore(const game::ScoreInput& input);
    bool scorePage() const;

    // ---------------------------------------------------------------- campaign_saves.cpp

    bool saveToSlot(int slot, const std::string& title, std::string& error);
    void openSaved(const game::SaveMeta& meta);

    Movies* movies = nullptr;      // not owned; null: films are passed over
    bool persistent = true;        // may read and write the user's files
    bool speechBusy = false;       // set by the owner: the map waits for the line to end
    int cursor = 0;                // of this frame: 0 the usual one, 2 over a land that can be attacked
    std::vector<MenuSound> sounds; // asked for; the owner takes them every frame

    std::vector<std::string> stack; // page names, the lowest first
    int house = 0;
    int mission = 1; // 1 to 9; 10 after the last

private:
    using Commands = std::vector<std::string>;

    // ---------------------------------------------------------------- campaign_screens.cpp

    void setStack(std::vector<std::string> names);
    void enter(); // the top page, whenever it has changed
    std::string pageFile(const std::string& name) const;
    const formats::UilPage* pageFor(const std::string& name);
    void buildHousePage(const formats::UilPage& original);
    CampaignAction special(const std::string& name, bool& handled);
    CampaignAction jump(const std::string& name);
    CampaignAction back();
    CampaignAction run(const Commands& commands);
    CampaignAction command(std::string_view word, const std::string& argument);
    CampaignAction startPending();
    CampaignAction drawPage(const formats::UilPage& page);

    // ---------------------------------------------------------------- campaign_globe.cpp

    void enterGlobe();
    void finishGlobe(); // as it is when all has been shown
    void stepGlobe();
    void rebuildMap();
    CampaignAction drawGlobe(const formats::UilPage& page);
    void drawGlobeBelow();
    void drawPointers(const game::CampaignRecord& record);
    const render::UiImage* regionPicture(int territory, int owner);

    // ---------------------------------------------------------------- campaign_score.cpp

    void enterScore();
    void offerScore();
    void countScore();
    CampaignAction drawScore(const formats::UilPage& page);
    void drawBars();
    void drawHighScores();
    SDL_FRect namePlace() const;
    void typeName();
    void endNameEntry();
    void loadHighScores();
    void saveHighScores();

    // ---------------------------------------------------------------- campaign_saves.cpp

    void openDialog(const std::string& name);
    CampaignAction drawDialog(bool smooth);

    SDL_Renderer* renderer_;
    Ui& ui_;
    Settings& settings_;
    OriginalUi originalUi_;
    UilView view_; // of the top page
    UiStage stage_;
    const Catalog* catalog_ = nullptr;
    game::CampaignTable table_;
    std::string dataDir_;
    formats::UilPage housePage_; // with the way to the program's own campaign
    bool housePageBuilt_ = false;
    Commands afterMovie_;
    bool moviePending_ = false;
    int jumps_ = 0;              // through films that lead to each other
    std::string pendingMission_; // chosen last
    bool startRequested_ = false;
    CampaignAction kept_; // for the next frame

    // The map of territories
    enum class Phase { FadeIn, Reveal, Speech, Done };
    game::GlobeState globe_;
    std::vector<game::RevealStep> reveal_;
    std::array<int, game::kTerritories> shown_{}; // owners, as the map shows them by now
    Phase phase_ = Phase::FadeIn;
    int counter_ = 0; // of steps within a phase
    int step_ = -1;   // of reveal_
    double clock_ = 0;
    std::uint64_t lastTicks_ = 0; // ns; 0: the page has just opened
    render::TexturePtr map_;      // the territories with their owners
    bool mapDirty_ = true, mapSmooth_ = false;

    std::unique_ptr<InGamePages> dialog_; // made when it is first needed
    bool dialogOpen_ = false;

    // The score
    game::ScoreInput scoreInput_;
    game::ScoreCounter scoreCounter_;
    int scoreBarColour_ = 0;
    bool scoreDone_ = false;          // counted, and offered to the table
    std::uint64_t nextScoreStep_ = 0; // ns
    game::HighScores highScores_;
    int newHighScore_ = -1;
    bool enteringName_ = false;
};

} // namespace vyr::platform
