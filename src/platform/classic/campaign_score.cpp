// The score after a mission, counted up before the player's eyes, and the table of the best.
#include "formats/text/languages.h"
#include "platform/base/safefs.h"
#include "platform/classic/campaign_screens.h"
#include "platform/ui/text_fields.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <filesystem>
#include <format>
#include <fstream>
#include <sstream>
#include <utility>

namespace vyr::platform {

namespace {

constexpr std::uint64_t kStep = 33'333'333, kSecond = 1'000'000'000; // ns
constexpr int kStepsAFrame = 8;
// Bytes in the codepage the name is typed in, before endNameEntry turns it to UTF-8.
constexpr std::size_t kLongestName = 15;
constexpr float kFirstScore = 250, kScoreStep = 15; // y of the table's lines, on the stage
constexpr std::array kLogos{"vl_score", "mk_score", "iv_score"};
constexpr std::array kBoxes{"UnitCasualty", "BuildingCasualty", "SpiceHarvested"};
// Parts of the bar pictures' names: the first bar of a player of house 0 is "u1_b", the enemy's is
// "u2_" and the letter for scoreBarColour_.
constexpr std::string_view kBars = "ubs", kBarColours = "brg";

// Beside the settings file; empty when that has no path, and then no scores are loaded or saved.
std::string highScorePath() {
    const std::string settings = Settings::path();
    return settings.empty() ? ""
                            : (std::filesystem::path(settings).parent_path() / "highscores.txt").string();
}

} // namespace

// mission is the one to come, so 10 means that the ninth is won, and the credits then lie beneath
// the score in place of the map. The input, house and mission are set first because setStack leads
// to enterScore, which reads them.
void CampaignScreens::openScore(const game::ScoreInput& input) {
    scoreInput_ = input;
    house = std::clamp(input.house, 0, 2);
    mission = input.mission;
    setStack({"MAINMENU", mission < 10 ? "GLOBE" : "CREDITS", "SCORE_SINGLE"});
}

bool CampaignScreens::scorePage() const {
    return !stack.empty() && stack.back() == "SCORE_SINGLE";
}

void CampaignScreens::enterScore() {
    const game::CampaignRecord& record = table_.at(house, mission - 1);
    scoreCounter_ = {scoreInput_, table_.loaded ? record.scoreFactor : 1.0f};
    // A lost mission is still the one to come; its enemy's colour is not that of the last one won.
    const game::CampaignRecord& fought = table_.at(house, mission - (scoreInput_.lost ? 0 : 1));
    // Mission 4 after a victory and mission 3 after a defeat both read the record of mission 3.
    // The clamp keeps the colour an index into kBarColours.
    scoreBarColour_ = std::clamp(fought.barColour, 0, 2);
    scoreDone_ = false;
    nextScoreStep_ = 0;
    newHighScore_ = -1;
    loadHighScores();
}

// Thirty points a second, however long the frames are; a long pause is not made up for.
void CampaignScreens::countScore() {
    const std::uint64_t now = SDL_GetTicksNS();
    // The 0 comes from enterScore and makes the count begin with the first frame drawn.
    if (nextScoreStep_ == 0) nextScoreStep_ = now;
    for (int i = 0; i < kStepsAFrame && now >= nextScoreStep_; ++i) {
        nextScoreStep_ += kStep;
        if (!scoreCounter_.finished && scoreCounter_.step(static_cast<std::uint32_t>(now / 1'000'000)))
            sounds.push_back({"S_SCORETICK", true});
    }
    // When half a second is owed, eight steps run now and the rest in later frames; when three
    // seconds are owed, what the eight steps leave over is dropped.
    if (nextScoreStep_ + kSecond < now) nextScoreStep_ = now;

    offerScore();
}

// What was counted to its end may have a place among the best; then its name is asked for.
void CampaignScreens::offerScore() {
    // countScore calls this every frame. The order of the tests matters: scoreDone_ is set by the
    // first call after the count has finished, and not earlier, so what follows runs once for a
    // score.
    if (!scoreCounter_.finished || std::exchange(scoreDone_, true) || !persistent) return;
    // A battle that was over when it was loaded may stand there already, counted at another moment.
    const game::HighScore fresh = game::highScore(scoreCounter_.playerTotal, house, mission);
    const auto same = [&](const game::HighScore& entry) {
        return entry.used && entry.house == fresh.house && entry.mission == fresh.mission;
    };
    if (scoreInput_.again && std::ranges::any_of(highScores_, same)) return;
    newHighScore_ = game::insertHighScore(highScores_, scoreCounter_.playerTotal, house, mission);
    if (newHighScore_ < 0) return;
    enteringName_ = true;
    typeInto(SDL_GetRenderWindow(renderer_), namePlace(), true);
}

CampaignAction CampaignScreens::drawScore(const formats::UilPage& page) {
    countScore();
    UilOverrides changes;
    UilView::backgrounds(originalUi_, ui_, page, stage_, changes);
    UilView::picture(ui_, stage_, originalUi_.image(kLogos[static_cast<std::size_t>(house)]), 16, 12);
    // The index means the same in kBoxes, kBars and the counter; 0 fills the texts ourUnitCasualty
    // and theirUnitCasualty.
    for (int i = 0; i < 3; ++i) {
        const std::string box = kBoxes[static_cast<std::size_t>(i)];
        changes.texts["our" + box] = std::to_string(scoreCounter_.shown(true, i));
        changes.texts["their" + box] = std::to_string(scoreCounter_.shown(false, i));
    }
    changes.texts["ourScore"] = std::to_string(scoreCounter_.playerTotal);
    changes.texts["theirScore"] = std::to_string(scoreCounter_.enemyTotal);
    std::string clicked = view_.draw(originalUi_, ui_, page, stage_, changes, nullptr);
    drawBars();
    if (scoreDone_) drawHighScores();

    if (enteringName_) {
        if (!ui_.hasStood({}, "name")) { // who hurries the count on has not seen that a name is asked for
            clicked.clear();
            ui_.activate = false;
        }
        // Comes before the click is looked at, so letters typed in this frame still get into the
        // name that the click ends. If the name was ended in here and nothing was clicked, the
        // page stays.
        typeName();
        if (clicked.empty()) return {};
        if (enteringName_) endNameEntry();
    }
    if (clicked.empty()) {
        if (!std::exchange(ui_.activate, false) && !std::exchange(ui_.back, false)) return {};
        clicked = "continue";
    }
    if (!scoreDone_ && persistent) { // whoever can't wait keeps his place among the best
        // The click that cuts the count short must not also leave the page when the score earns a
        // place: finish() gives the final total, offerScore() may ask for the name, and the page
        // then stays.
        scoreCounter_.finish();
        offerScore();
        if (enteringName_) return {};
    }
    const formats::UilWidget* widget = page.find(clicked);
    return widget ? run(widget->commands()) : back();
}

void CampaignScreens::drawBars() {
    for (int i = 0; i < 3; ++i) {
        for (const bool player : {true, false}) {
            const int colour = player ? house : scoreBarColour_;
            const std::string name =
                std::format("{}{}_{}", kBars[static_cast<std::size_t>(i)], player ? 1 : 2,
                            kBarColours[static_cast<std::size_t>(colour)]);
            const render::UiImage* bar = originalUi_.image(name);
            if (!bar) continue;
            // The left part of the picture is shown, at most the whole of it. The player's bars
            // lie at 40, 100 and 160 on the stage, the enemy's at 60, 120 and 180.
            const int width = std::min(scoreCounter_.barWidth(player, i), bar->width);
            const SDL_FRect from{0, 0, static_cast<float>(width), static_cast<float>(bar->height)};
            const SDL_FRect to{stage_.x + 265 * stage_.scale,
                               stage_.y + static_cast<float>((player ? 40 : 60) + 60 * i) * stage_.scale,
                               from.w * stage_.scale, from.h * stage_.scale};
            if (width > 0) SDL_RenderTexture(renderer_, bar->texture.get(), &from, &to);
        }
    }
}

// --- The table of the best ---------------------------------------------------------------------------------

void CampaignScreens::drawHighScores() {
    const Colour white = originalUi_.colour("White");
    const auto text = [&](std::string_view content, float x, float y, Align align = Align::Left) {
        UilView::text(ui_, stage_, content, x, y, white, align);
    };
    struct Heading {
        const char* key;
        float x;
    };
    constexpr std::array<Heading, 5> kHeadings{
        {{"SS_Name", 110}, {"SS_Rating", 210}, {"SS_House", 370}, {"SS_Mission", 450}, {"SS_Score", 500}}};
    UilView::picture(ui_, stage_, originalUi_.image("hs_table"), 90, 233);
    text(originalUi_.text("SS_HighScore"), 295, 220, Align::Centre);
    for (const Heading& heading : kHeadings) text(originalUi_.text(heading.key), heading.x, 235);
    for (int i = 0; i < std::ssize(highScores_); ++i) {
        const game::HighScore& entry = highScores_[static_cast<std::size_t>(i)];
        const float y = kFirstScore + kScoreStep * static_cast<float>(i);
        text(std::to_string(i + 1), 90, y);
        if (!entry.used) continue;
        // Blinks: 400 ms there, 400 ms gone.
        const bool caret = enteringName_ && i == newHighScore_ && SDL_GetTicks() / 400 % 2 == 0;
        const std::string name = entry.name + (caret ? "_" : "");
        // Shrinks a name wider than 96 stage units until it fits: at scale 2 a name of 240 pixels
        // gets 96 * 4 / 240 = 1.6 and so takes 192 pixels. The 1 guards the division for an empty
        // name.
        const float nameScale = std::min(stage_.scale, 96 * stage_.scale * stage_.scale /
                                                           std::max(ui_.textWidth(name, stage_.scale), 1.0f));
        // Half the height lost, so that a shrunken name sits in the middle of its line.
        const float lower = (ui_.textHeight(stage_.scale) - ui_.textHeight(nameScale)) / 2;
        ui_.text(name, stage_.x + 110 * stage_.scale, stage_.y + y * stage_.scale + lower, white, nameScale,
                 Align::Left, false); // long names end before the rank
        // Rank and house may come from the file, where loadHighScores does not check their range,
        // so the rank is forced into 1 to 12 and an unknown house gets no text.
        text(originalUi_.text("Rank" + std::to_string(std::clamp(entry.rank, 0, 11) + 1)), 210, y);
        if (entry.house >= 0 && entry.house < 3)
            text(originalUi_.text(kHouseNames[static_cast<std::size_t>(entry.house)]), 370, y);
        text(std::to_string(entry.mission), 450, y);
        text(std::to_string(entry.score), 500, y);
    }
}

// Of the new entry, in pixels.
SDL_FRect CampaignScreens::namePlace() const {
    // Needs newHighScore_ of 0 or more; the third place, index 2, lies at 280 on the stage. Left
    // edge and width match those of the names in drawHighScores.
    const float s = stage_.scale, y = kFirstScore + kScoreStep * static_cast<float>(newHighScore_);
    return {stage_.x + 110 * s, stage_.y + y * s, 96 * s, kScoreStep * s};
}

void CampaignScreens::typeName() {
    typeInto(SDL_GetRenderWindow(renderer_), namePlace(), ui_.tapped());
    std::string& name = highScores_[static_cast<std::size_t>(newHighScore_)].name;
    const std::string typed =
        formats::lang::toCodepage(std::exchange(ui_.textInput, {}), formats::lang::activeCodepage());
    if (typed.contains(' ')) ui_.activate = false; // a blank between two names does not end them
    // Typed letters come first, then the backspaces, then the cut to length, so a letter can be
    // typed and erased within one frame.
    name += typed;
    for (int i = std::exchange(ui_.backspaces, 0); i > 0; --i) eraseLastCharacter(name);
    name.resize(std::min(name.size(), kLongestName));
    // Back does not leave the page while a name is typed.
    ui_.back = false;
    if (std::exchange(ui_.activate, false)) endNameEntry();
}

// Must run once for an entry, since a second time would convert a name that is UTF-8 already;
// enteringName_ guards the calls. A new entry goes to disk here and not before, which is why
// setStack and the destructor call this too.
void CampaignScreens::endNameEntry() {
    namespace lang = formats::lang;
    enteringName_ = false;
    std::string& name = highScores_[static_cast<std::size_t>(newHighScore_)].name;
    name = lang::toUtf8(name, lang::activeCodepage());
    SDL_StopTextInput(SDL_GetRenderWindow(renderer_));
    saveHighScores();
}

void CampaignScreens::loadHighScores() {
    highScores_ = {};
    if (!persistent) { // pictures show the same names everywhere
        highScores_[0] = {true, "Warden", game::scoreRank(1210), 0, 8, 1210};
        highScores_[1] = {true, "Marshal", game::scoreRank(640), 1, 5, 640};
        highScores_[2] = {true, "Envoy", game::scoreRank(260), 2, 2, 260};
        return;
    }
    const std::string path = highScorePath();
    std::ifstream file(path);
    std::size_t count = 0;
    // Entries keep their order in the file. A line that doesn't start with four numbers is skipped
    // and takes no place; a missing file leaves the table empty.
    for (std::string line; count < highScores_.size() && std::getline(file, line);) {
        game::HighScore entry;
        entry.used = true;
        std::istringstream in(line);
        if (!(in >> entry.score >> entry.rank >> entry.house >> entry.mission)) continue;
        // One blank parts the mission from the name, which runs to the end of the line and may
        // hold blanks itself: "640 3 1 5 Marshal" is score 640, rank 3, house 1, mission 5.
        if (in.peek() == ' ') in.get();
        std::getline(in, entry.name);
        highScores_[count++] = entry;
    }
}

void CampaignScreens::saveHighScores() {
    const std::string path = highScorePath();
    if (!persistent || path.empty()) return;
    std::string text, error;
    for (const game::HighScore& entry : highScores_)
        if (entry.used)
            text += std::format("{} {} {} {} {}\n", entry.score, entry.rank, entry.house, entry.mission,
                                entry.name);
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    // Success ends here. A failure is put into kept_ for frame() to hand out, as this method
    // returns nothing.
    if (writeFileAtomic(path, {bytes, text.size()}, error)) return;
    SDL_Log("High scores: %s", error.c_str());
    kept_ = {.kind = CampaignAction::Kind::Notice,
             .text = std::string(render::tr("Save failed:")) + " " + error};
}

} // namespace vyr::platform
