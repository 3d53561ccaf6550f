/*
 * Describes the program's menu pages as plain data and writes them out with the tables and
 * pictures they use. menuPages and campaignPages build lists of widgets, which allPages joins once
 * and keeps; writePages and pageTexts both read that one list. uilFile turns a page into counted
 * lines of text, where fixedFields adds what a widget's kind needs. Captions do not go into the
 * page files but are named by a key from keyOf, and pageTexts hands out the words under the same
 * key, so the two must agree on which widgets carry text.
 */
#include "sampledata/pages.h"

#include "sampledata/art/art.h"
#include "sampledata/campaign.h"
#include "sampledata/music.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cctype>
#include <string>
#include <string_view>

namespace sampledata {

namespace {

// One widget. What its kind has in common (colours, pictures of arrows) is added when the page is written.
struct Widget {
    std::string kind; // with an ending such as "_L" for how its text stands
    std::string name;
    int x = 0, y = 0, width = 0, height = 0;
    // What this means depends on the kind, and fixedFields decides it. A button of width 0 holds a
    // picture's name here, a VALUEBAR its range, a TEXTBOX words for the text table.
    std::string content = {};  // a button's caption, a text, a picture, a range of values
    std::string commands = {}; // one after the other, with ";" between them
};
struct Page {
    // Serves three ends: the file's name, the target of JumpToMenu, and the first half of the keys
    // of its texts. Two pages of one name would overwrite each other's file.
    std::string name;
    std::vector<Widget> widgets;
};

// These three tables run in step: the index is the house number that the PLAY_ pages set as
// gSideId. The letters go into the names of pages, missions and land pictures, so house 1 gives
// M4V1 or Regions/M7.BMP.
constexpr std::string_view kHouses[] = {"Velantis", "Morvaskar", "Ilvar"};
constexpr std::string_view kLetters = "VMI";
constexpr const char* kHouseIcons[] = {"mp_vl", "mp_mk", "mp_iv"};

std::string upper(std::string_view text) {
    std::string result(text);
    for (char& letter : result) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    return result;
}

// Only kind and name are set, because uilFile writes neither place nor size for a background.
Widget back(std::string picture = "titled") {
    return {.kind = "BACKGROUND", .name = std::move(picture)};
}
// The width does more than set the size: fixedFields picks the button's picture by it. 139 gives
// but1, 80 gives But8, and anything narrower, such as the 70 of narrow, gives but2.
Widget button(std::string name, int x, int y, std::string caption, std::string commands) {
    return {"BUTTON", std::move(name), x, y, 139, 19, std::move(caption), std::move(commands)};
}
// The program puts one of its own at the mirrored place.
Widget narrow(std::string name, int x, std::string caption, std::string commands) {
    return {"BUTTON", std::move(name), x, 363, 70, 19, std::move(caption), std::move(commands)};
}
// With 70 pixels of width on a screen of 640, the mirror of 61 is 640 - 61 - 70 = 509, which is
// where pages put their own second narrow button, such as Start.
Widget cancel() {
    return narrow("cancel", 61, "Back", "BackMenu");
}
Widget label(std::string name, int x, int y, int width, std::string text) {
    return {"TEXTBOX_L", std::move(name), x, y, width, 14, std::move(text), ""};
}
// From 120 to 520, so the text stands in the middle of a screen 640 wide.
Widget title(std::string text, int y = 22) {
    return {"TEXTBOX", "title", 120, y, 400, 16, std::move(text), ""};
}
// The name is used twice, as the widget's name and as its picture, so it is copied and not moved.
// A size of 0 is written as it stands.
Widget picture(std::string name, int x, int y) {
    return {"GROUPBOX", name, x, y, 0, 0, name, ""};
}
// A button that shows nothing but its picture.
Widget pictureButton(std::string name, int x, int y, std::string commands) {
    // Width 0 is the mark by which isPictureButton knows this kind. Giving such a button a width
    // would turn its picture's name into a caption.
    return {"BUTTON", name, x, y, 0, 0, name, std::move(commands)};
}
Widget check(std::string name, int x, int y, std::string commands = "") {
    return {"CHECKBOX", std::move(name), x, y, 14, 14, "", std::move(commands)};
}
// Only two widths have a groove picture: 150, and 110 for which fixedFields takes groove110.
// Another width would also get the 110 picture, so a new one needs its own picture and its own
// case there.
Widget bar(std::string name, int x, int y, std::string range, int width = 150) {
    return {"VALUEBAR", std::move(name), x, y, width, 14, std::move(range), ""};
}
Widget list(std::string name, int x, int y, int width, int height, std::string commands = "") {
    return {"LISTBOX", std::move(name), x, y, width, height, "", std::move(commands)};
}
Widget box(std::string name, int x, int y, int width, int height) {
    return {"GROUPBOX", std::move(name), x, y, width, height, "", ""};
}

// What lies over a menu hides all of it, and ends before a running game's side panel: half a button beside
// the frame would look broken.
constexpr int kDialogX = 162, kDialogWidth = 316;
Widget menuCover() {
    return box("frame", kDialogX, 60, kDialogWidth, 270);
}
Widget message(std::string text, int y = 160) {
    return {"TEXTBOX", "msg", kDialogX + 8, y, kDialogWidth - 16, 14, std::move(text), ""};
}
Widget leftButton(std::string name, int y, std::string caption, std::string commands) {
    return button(std::move(name), kDialogX + 13, y, std::move(caption), std::move(commands));
}
Widget rightButton(std::string name, int y, std::string caption, std::string commands) {
    return button(std::move(name), kDialogX + 164, y, std::move(caption), std::move(commands));
}
Widget dialogList(std::string name, int height) {
    return list(std::move(name), kDialogX + 7, 90, kDialogWidth - 14, height);
}
// A question with two answers.
Page question(std::string name, std::string text, std::string yes, Widget frame = menuCover(), int y = 160) {
    // The answers stand 55 below the text, so the frame handed in must reach from above y to y +
    // 74. With the default y of 160 the buttons run from 215 to 234, which fits both menuCover (60
    // to 330) and the smaller frame from 140 to 250. "No" goes back without doing anything else.
    return {std::move(name),
            {std::move(frame), message(std::move(text), y), leftButton("yes", y + 55, "Yes", std::move(yes)),
             rightButton("no", y + 55, "No", "BackMenu")}};
}

// Check boxes of which one is on: each clears the others.
std::vector<Widget> choice(int x, int y, const std::vector<std::pair<std::string, std::string>>& entries) {
    // Gives two widgets for each entry, first the box and then its label, in rows 18 apart. The
    // colour patches of the SKIRMISH page count on that order of pairs.
    std::vector<Widget> widgets;
    for (std::size_t i = 0; i < entries.size(); ++i) {
        std::string commands;
        // Each box lists all the others, joined by ";" with none in front. For the three
        // difficulties, easyCheck gets "UnCheck normalCheck;UnCheck hardCheck". A single entry
        // would get no commands.
        for (std::size_t other = 0; other < entries.size(); ++other) {
            if (other != i) commands += (commands.empty() ? "UnCheck " : ";UnCheck ") + entries[other].first;
        }
        const int row = y + 18 * static_cast<int>(i);
        widgets.push_back(check(entries[i].first, x, row, commands));
        widgets.push_back(label(entries[i].first + "Text", x + 20, row, 90, entries[i].second));
    }
    return widgets;
}

// Used by both the DIFFICULTY and the SKIRMISH page. This vector is filled when the program
// starts, so allPages must not be called first from the start-up code of another source file,
// which might run before it.
const std::vector<std::pair<std::string, std::string>> kDifficulties{
    {"easyCheck", "Easy"}, {"normalCheck", "Normal"}, {"hardCheck", "Hard"}};

std::vector<Page> menuPages() {
    std::vector<Page> pages;
    // Hands back the widgets of the new page so that more can be added. The reference points into
    // pages, and the next add or push_back may move the pages to new memory, so finish with one
    // page before starting another. The references difficulty, skirmish and missions below are
    // each used up in that way.
    const auto add = [&](std::string name, std::vector<Widget> widgets) -> std::vector<Widget>& {
        return pages.emplace_back(std::move(name), std::move(widgets)).widgets;
    };
    const auto append = [](std::vector<Widget>& widgets, std::vector<Widget> more) {
        widgets.insert(widgets.end(), more.begin(), more.end());
    };
    add("MAINMENU",
        {back("Title"), button("startNewGame", 250, 162, "New campaign", "JumpToMenu HOUSESELECTION"),
         button("campaign", 250, 162, "Campaign", "JumpToMenu DIFFICULTY;EnterActions"),
         button("loadGame", 250, 184, "Load a game", "JumpToMenu LOAD"),
         button("selectMission", 250, 206, "Choose a mission", "JumpToMenu LOADMISSION"),
         button("multiplayer", 250, 228, "Skirmish and network", "JumpToMenu MULTIPLAYERTYPE"),
         button("settings", 250, 250, "Settings", "JumpToMenu SETTINGS"),
         button("credits", 250, 272, "Credits", "JumpToMenu CREDITS"),
         button("exit", 250, 294, "Leave", "SetValueECTo gGameState GameStateQuit;QuitMenu")});

    // Small pages: a panel over a landscape.
    const auto panel = [&](std::string name, std::string text) -> std::vector<Widget>& {
        // Goes through add, so the reference it returns lasts no longer than that one's: until the
        // next page is added.
        return add(std::move(name), {back("MISBACK"), picture("panel", 210, 58), title(std::move(text), 71)});
    };
    append(panel("MULTIPLAYERTYPE", "Play against"),
           {button("skirmish", 250, 190, "The computer", "JumpToMenu SKIRMISH;EnterActions"),
            button("ipx", 250, 216, "Players nearby", "JumpToMenu IPXLOBBY"),
            button("internet", 250, 242, "Players far away", "JumpToMenu INETLOGON"),
            button("serialModem", 250, 268, "By telephone", "JumpToMenu SERIAL"),
            button("cancel", 250, 320, "Back", "BackMenu")});
    auto& difficulty = panel("DIFFICULTY", "How hard?");
    append(difficulty, choice(282, 200, kDifficulties));
    append(difficulty, {button("continue", 250, 294, "Go on", "JumpToMenu HOUSESELECTION"),
                        button("cancel", 250, 320, "Back", "BackMenu")});
    append(panel("SETTINGS", "Settings"),
           {check("8bit", 250, 150, "UnCheck 16bit"), label("8bitText", 270, 150, 130, "Original look"),
            check("16bit", 250, 170, "UnCheck 8bit"), label("16bitText", 270, 170, 130, "New look"),
            button("done", 250, 326, "Done", "BackMenu")});
    // Also shown over a running game
    add("OPTIONS", {picture("widepanel", 176, 58),
                    title("Game options", 71),
                    label("gsText", 200, 70, 78, "Game speed"),
                    bar("gameSpeed", 282, 70, "0 100 1 75", 110),
                    label("ssText", 200, 94, 78, "Scrolling"),
                    bar("scrollSpeed", 282, 94, "4 40 1 20", 110),
                    label("cdvolText", 200, 118, 78, "Music"),
                    bar("cdVol", 282, 118, "0 100 1 35", 110),
                    label("sfxvolText", 200, 142, 78, "Sounds"),
                    bar("fxVol", 282, 142, "0 100 1 80", 110),
                    {"BUTTON", "music", 200, 247, 80, 19, "Music", "JumpToMenu SOUNDOPTIONS"},
                    {"BUTTON", "Debug", 280, 270, 80, 19, "Debug", "JumpToMenu DEBUG"},
                    {"BUTTON", "done", 360, 247, 80, 19, "Done", "BackMenu"}});

    // Kept by reference because the choices, colour patches and bars below are worked out in loops
    // and added to this same page. No other page may be added until the last bar is in.
    auto& skirmish = add("SKIRMISH", {back(),
                                      title("Skirmish"),
                                      label("nameText", 30, 58, 60, "Name"),
                                      {"EDITBOXFOCUS", "nameEdit", 92, 56, 176, 17, "", ""},
                                      box("houseFrame", 26, 84, 120, 92),
                                      {"TEXTBOX_L", "sideName", 34, 90, 104, 14, "House", ""},
                                      box("difficultyFrame", 152, 84, 120, 92),
                                      label("difficultyText", 160, 90, 104, "How hard?"),
                                      box("colourFrame", 26, 184, 246, 78),
                                      label("colourText", 34, 190, 104, "Colour"),
                                      box("rulesFrame", 26, 270, 246, 64),
                                      label("rulesText", 34, 276, 104, "The desert"),
                                      check("crateCheck", 34, 294, "TOGGLE"),
                                      {"TEXTBOX_L", "crates", 54, 294, 120, 14, "Crates", ""},
                                      {"MULTISTATEBOX", "wormsCheck", 34, 312, kCheckWidth, 14, "4", ""},
                                      {"TEXTBOX_L", "worms", 54, 312, 120, 14, "Worms", ""},
                                      label("mapText", 290, 58, 60, "Map"),
                                      {"TEXTBOX_L", "chosenMap", 340, 58, 274, 14, "Twin Shelves", ""},
                                      list("mapList", 286, 84, 328, 150),
                                      box("barsFrame", 286, 242, 328, 92),
                                      {"TEXTBOX", "tooltip", 160, 340, 320, 14, "", ""},
                                      narrow("start", 509, "Start", "StartGame;EnterActions"),
                                      cancel()});
    append(skirmish,
           choice(34, 110,
                  {{"velantisCheck", "Velantis"}, {"morvaskarCheck", "Morvaskar"}, {"ilvarCheck", "Ilvar"}}));
    append(skirmish, choice(160, 110, kDifficulties));
    // The names are the older game's, the colours this game's own.
    const std::vector<std::pair<std::string, std::string>> colours{
        {"colourRedCheck", "NetColour0"},    {"colourGreenCheck", "NetColour1"},
        {"colourBlueCheck", "NetColour2"},   {"colourGreyCheck", "NetColour3"},
        {"colourPurpleCheck", "NetColour5"}, {"colourBlackCheck", "NetColour6"}};
    // choice is used here for its commands and names; its places are mostly thrown away. Built at
    // 0, 0, a box has x 0 and its label x 20, and that offset is kept while y is set afresh.
    for (int i = 0; Widget& widget : choice(0, 0, colours)) {
        // Box and label share a cell, so two widgets count as one place in a grid three wide. The
        // label of the fifth colour is i = 9, hence place 4, column 1, row 1: x = 20 + 34 + 78 =
        // 132 and y = 210 + 24 = 234.
        const int place = i++ / 2;
        widget.x += 34 + 78 * (place % 3);
        widget.y = 210 + 24 * (place / 3);
        // The label's content, such as NetColour0, stays where it is. As a GROUPBOX it is no
        // longer text, so it stays out of the text table, and fixedFields sees the NetColour at
        // its start and fills the patch with it.
        if (widget.kind != "CHECKBOX") { // a patch of the colour in place of its name
            widget.kind = "GROUPBOX";
            widget.width = 40;
        }
        skirmish.push_back(std::move(widget));
    }
    int y = 250;
    // Each row holds the bar's name, its caption and its range. The first one spells out
    // std::array so that the type of the list can be worked out; the others follow it. The rows
    // stand at 250, 270, 290 and 310, inside barsFrame, which ends at 334; a fifth would not fit.
    for (const auto& [name, text, range] : {std::array{"unitCountBar", "Units", "0 10 1 10"},
                                            {"techLevelBar", "Tech level", "1 7 1 7"},
                                            {"creditBar", "Money", "1000 20000 500 5000"},
                                            {"aiBar", "Opponents", "1 7 1 1"}}) {
        append(skirmish, {label(std::string(name) + "Text", 296, y, 100, text), bar(name, 410, y, range)});
        y += 20;
    }

    add("SOUNDOPTIONS", {back(), title("Music"), list("musicList", 170, 60, 300, 290),
                         narrow("play", 285, "Play", "PlayCDTrack;EnterActions"),
                         narrow("stop", 509, "Silence", "StopCDTrack"), cancel()});
    auto& missions = add("LOADMISSION", {back(),
                                         {"TEXTBOX", "msg", 120, 22, 400, 16, "Choose a mission", ""},
                                         button("Survival", 250, 336, "Survival", "LoadMission V5V1"),
                                         cancel()});
    // Columns 184 apart, so x is 66, 250 and 434, and the buttons of 139 leave a gap of 45 between
    // them.
    for (int house = 0; house < 3; ++house) {
        const int x = 66 + 184 * house;
        const std::string letter(1, kLetters[static_cast<std::size_t>(house)]);
        missions.push_back(picture(kHouseIcons[house], x + 38, 50));
        missions.push_back(button(std::array{"vlmis", "mkmis", "ivmis"}[static_cast<std::size_t>(house)], x,
                                  120, std::string(kHouses[house]), "JumpToMenu L" + letter + "1MIS"));
        for (int step = 1; step <= kCampaignSteps; ++step) {
            // The button and its mission take their names from the house's letter and the step:
            // house 1 and step 4 give button M4 at y 186, which loads M4V1. Of the two versions
            // that campaignTable names, only the first is offered here.
            const std::string number = std::to_string(step);
            missions.push_back(button(letter + number, x, 98 + 22 * step, "Mission " + number,
                                      "LoadMission " + letter + number + "V1"));
        }
    }
    add("CREDITS", {back("IACCT")});
    add("SCORE", {back(), {"BUTTON", "continue", 250, 363, 139, 19, "Continue", "BackMenu"}});

    add("LOAD",
        {menuCover(), message("Load a game", 68), dialogList("loadListBox", 190),
         leftButton("loadGame", 295, "Load", "UILoadGame"), rightButton("cancel", 295, "Back", "BackMenu")});
    add("SAVE", {menuCover(),
                 message("Save the game", 68),
                 dialogList("saveListBox", 160),
                 {"EDITBOXFOCUS", "saveEdit", kDialogX + 7, 260, kDialogWidth - 14, 16, "", ""},
                 leftButton("saveGame", 295, "Save", "ParseEditBox;EnterActions"),
                 rightButton("cancel", 295, "Back", "BackMenu")});
    add("DELETEGAME", {menuCover(), message("Delete a game", 68), dialogList("deleteListBox", 190),
                       leftButton("deleteGame", 295, "Delete", "JumpIfSelected"),
                       rightButton("cancel", 295, "Back", "BackMenu")});
    add("NO_SAVED_GAMES",
        {menuCover(), message("There are no saved games."), button("cancel", 250, 215, "Back", "BackMenu")});
    add("SAVE_DESC", {menuCover(), message("Give the game a name first."),
                      button("cancel", 250, 215, "Back", "BackMenu")});
    pages.push_back(question("CONFIRM_OVERWRITE", "Write over the older game?", "UISaveGame"));
    pages.push_back(question("CONFIRM_DELETE", "Delete this game?", "DeleteGame"));
    pages.push_back(question("CONFIRMABORT", "Leave this mission?", "JumpToMenu LOADMISSION"));
    pages.push_back(question("REALLY_RESTART", "Begin this mission again?", "RestartGame"));
    const Widget alone = box("frame", kDialogX, 140, kDialogWidth, 110); // no menu lies below
    pages.push_back(question("QUIT_CAMPAIGN", "Leave the campaign?", "QuitAndJumpToMenu MAINMENU", alone));
    // Below the sign that tells of the defeat.
    const Widget below = box("frame", kDialogX, 200, kDialogWidth, 110);
    pages.push_back(question("REPLAY_MISSION", "Try this mission again?", "RestartGame", below, 220));
    // Both pause pages come from one list, so a change to a button reaches both.
    for (const std::string name : {"INGAME", "INGAME_SKIRMISH"}) {
        std::vector<Widget> pause{box("frame", 230, 70, 180, 250),
                                  {"TEXTBOX", "msg", 240, 86, 160, 14, "Paused", ""},
                                  button("cancel", 250, 108, "Go on", "BackMenu"),
                                  button("options", 250, 130, "Options", "JumpToMenu OPTIONS")};
        // The places are fixed and not counted up, so without the briefing the skirmish page shows
        // a gap at 152 and its other buttons stay where they are.
        if (name == "INGAME") pause.push_back(button("briefing", 250, 152, "Briefing", "JumpToMenu RECAP"));
        append(pause, {button("saveMission", 250, 174, "Save", "JumpToMenu SAVE"),
                       button("load", 250, 196, "Load", "JumpToMenu LOAD"),
                       button("delete", 250, 218, "Delete", "JumpToMenu DELETEGAME"),
                       button("restart", 250, 240, "Restart", "JumpToMenu REALLY_RESTART"),
                       button("abort", 250, 262, "Leave", "JumpToMenu CONFIRMABORT")});
        add(name, std::move(pause));
    }
    return pages;
}

std::vector<Page> campaignPages() {
    std::vector<Page> pages;
    // Filled by the loop and pushed only after it. Kept outside pages, it cannot be moved in
    // memory while the loop pushes other pages.
    Page houses{"HOUSESELECTION",
                {back(), title("Choose your house"), cancel(),
                 button("RiseOfMercenaries", 440, 290, "More missions", "JumpToMenu RISEOFMERCS")}};
    for (int house = 0; house < 3; ++house) {
        const std::string name(kHouses[house]), capitals = upper(name),
                                                letter(1, kLetters[static_cast<std::size_t>(house)]);
        // Must spell the name of the page pushed below, such as PLAY_VELANTIS. The house's picture
        // and the button with its name both use it, so either leads to the same question.
        const std::string choose = "JumpToMenu PLAY_" + capitals;
        houses.widgets.push_back(pictureButton(kHouseIcons[house], 78 + 210 * house, 120, choose));
        houses.widgets.push_back(button(name, 40 + 210 * house, 200, name, choose));
        pages.push_back({"PLAY_" + capitals,
                         {back(letter == "V"   ? "VACCT"
                               : letter == "M" ? "MACCT"
                                               : "IACCT"),
                          box("frame", 140, 284, 360, 100),
                          {"TEXTBOX", "msg", 160, 304, 320, 14, "Lead house " + name + "?", ""},
                          button("yes", 165, 350, "Yes",
                                 "SetValueS4To gSideId " + std::to_string(house) +
                                     ";SetValueU1To gMissionNumber 1;QuitAndJumpToMenu GLOBE"),
                          button("no", 335, 350, "No", "BackMenu")}});
        // For house 0 and step 3 this makes IGV3MIS for the recap, LV3MIS for the briefing and
        // MVE_VELANTIS3 for the film. Their words are asked for as VM3Text1 and VM3Text2, which
        // are not keys made by keyOf, so pageTexts does not supply them.
        for (int step = 0; step <= kCampaignSteps; ++step) {
            const std::string number = std::to_string(step),
                              text = letter + "M" + std::to_string(std::max(step, 1)) + "Text";
            pages.push_back(
                {"IG" + letter + number + "MIS",
                 {box("frame", 40, 40, 438, 320),
                  list("recap", 50, 56, 418, 264,
                       step == 0 ? "EnterText NoText" : "EnterText " + text + "1;EnterText " + text + "2"),
                  button("cancel", 190, 332, "Back", "BackMenu")}});
            // Step 0 has a recap page only, and that one enters NoText; briefings and films begin
            // with step 1. The mission list's jumps to L, a letter and 1MIS therefore find their
            // page.
            if (step == 0) continue;
            pages.push_back(
                {"L" + letter + number + "MIS",
                 {back(std::array{"vlback", "mkback", "ivback"}[static_cast<std::size_t>(house)]),
                  box("frame", 60, 30, 520, 150),
                  {"ANIMATION", "lamp", 80, 46, 16, 16, "lamp 4", ""},
                  {"TEXTBOX", "heading", 100, 46, 440, 16, "", "EnterText " + text + "1"},
                  {"TEXTBOX_L", "briefing", 84, 76, 472, 14, "", "EnterText " + text + "2"},
                  button("start", 440, 363, "Start",
                         "PlaySample BUTTON;SetValueECTo gGameState GameStateMainLoop;EnterActions;QuitMenu"),
                  cancel()}});
            pages.push_back({"MVE_" + capitals + number,
                             {{"MOVIE", "mve_briefing_" + upper(name) + number, 0, 0, 640, 400, "",
                               "BackMenuAndJumpTo PRECAP"}}});
        }
    }
    pages.push_back(std::move(houses));
    pages.push_back({"GLOBE",
                     {back("globe"),
                      {"TEXTBOX", "msg", 120, 18, 400, 16, "Choose the next battle", ""},
                      button("load", 250, 363, "Load", "JumpToMenu LOAD"),
                      button("save", 440, 363, "Save", "JumpToMenu SAVE"),
                      button("cancel", 61, 363, "Leave", "JumpToMenu QUIT_CAMPAIGN")}});
    // Labels with an empty text show NoText in the file and put nothing in the text table. Their
    // names are what tells one number from another.
    Page score{"SCORE_SINGLE",
               {back("back"), label("caption3", 430, 110, 60, "Total"), label("ourScore", 500, 100, 60, ""),
                label("theirScore", 500, 120, 60, ""), button("continue", 250, 372, "Continue", "BackMenu")}};
    // Name endings that go in step with kCaptions. Row 1 gives ourBuildingCasualty at y 100 and
    // theirBuildingCasualty at 120, with the caption "Buildings" between them at 110, just as
    // "Total" stands between the two scores.
    constexpr std::string_view kCounts[] = {"UnitCasualty", "BuildingCasualty", "SpiceHarvested"};
    constexpr const char* kCaptions[] = {"Units", "Buildings", "Harvest"};
    for (int row = 0; row < 3; ++row) {
        score.widgets.push_back(
            label("caption" + std::to_string(row), 90, 50 + 60 * row, 105, kCaptions[row]));
        score.widgets.push_back(label("our" + std::string(kCounts[row]), 200, 40 + 60 * row, 60, ""));
        score.widgets.push_back(label("their" + std::string(kCounts[row]), 200, 60 + 60 * row, 60, ""));
    }
    pages.push_back(std::move(score));
    return pages;
}

const std::vector<Page>& allPages() {
    // Built on the first call and kept until the program ends, so the references handed out stay
    // good. The page files, menus.uib, the frame pictures and the texts all come from this one
    // list and cannot drift apart.
    static const std::vector<Page> pages = [] {
        std::vector<Page> all = menuPages();
        for (Page& page : campaignPages()) all.push_back(std::move(page));
        return all;
    }();
    return pages;
}

bool isPictureButton(const Widget& widget) {
    // Tested before the general button rule in fixedFields and left out by isText, since its
    // content names a picture and must not be taken for words.
    return widget.kind == "BUTTON" && widget.width == 0;
}
// Its words stand in the text table. The button that the program always hides spells its caption out, as
// pages may do.
bool isText(const Widget& widget) {
    // Matches TEXTBOX with or without an ending such as _L. What passes here gets a key in the
    // page file and, if it is not empty, an entry in the text table. Edit boxes, check boxes and
    // bars fail, so their content is never taken for words.
    return widget.kind.starts_with("TEXTBOX") ||
           (widget.kind == "BUTTON" && widget.name != "Debug" && !isPictureButton(widget));
}
std::string keyOf(const Page& page, const Widget& widget) {
    // The exit button of the main menu gets MAINMENU_exit. Two text widgets of one name on the
    // same page would share a key, so their names must differ.
    return page.name + "_" + widget.name;
}

// The picture of a dialog's frame, or nothing.
std::string dialogPicture(const Widget& widget) {
    // Only a GROUPBOX named exactly "frame" and without content counts; houseFrame and its like do
    // not. The size goes into the name, so menuCover asks for frame316x270, and writeMenuPictures
    // calls this same function to learn which pictures to make.
    if (widget.kind != "GROUPBOX" || widget.name != "frame" || !widget.content.empty()) return {};
    return "frame" + std::to_string(widget.width) + "x" + std::to_string(widget.height);
}

// The lines that every widget of a kind has: colours and pictures, with its own content at its place.
std::vector<std::string> fixedFields(const Page& page, const Widget& widget) {
    // The number and order of these lines differ by kind, and the tests run from the special to
    // the general. Picture buttons must come before other buttons, and NetColour patches and
    // dialog frames before the plain GROUPBOX, or the later rule would swallow them.
    const std::string& own = widget.content;
    const std::string_view kind = widget.kind;
    // One picture serves both for the button at rest and for the button pressed, so nothing
    // changes in the picture when it is clicked.
    if (isPictureButton(widget))
        return {"NoText", "NONE", "NONE", "NONE", "NONE", "ButtonUpColour", "ButtonDownColour", own, own};
    if (kind.starts_with("BUTTON")) {
        // The spelling, with the capital in But8, is the same as in the list in writeMenuPictures.
        // Keep the two alike, since file names may tell capitals apart.
        const std::string face = widget.width < 80 ? "but2" : widget.width == 80 ? "But8" : "but1";
        return {isText(widget) ? keyOf(page, widget) : own,
                "LightRed",
                "VDarkRed",
                "Red",
                "DarkRed",
                "ButtonUpColour",
                "ButtonDownColour",
                face + "_up",
                face + "_dn"};
    }
    // Buttons have returned by now, so only the TEXTBOX kinds get here. An empty one names NoText,
    // because pageTexts skips empty contents and its own key would have no words behind it.
    if (isText(widget))
        return {"NONE", "NONE", "NONE", "LGrey", own.empty() ? "NoText" : keyOf(page, widget)};
    if (kind == "CHECKBOX") return {"White", "Red", "DarkRed", "tick", "cross"};
    if (kind == "MULTISTATEBOX") return {"Red", own, "NONE", "state0 state1 state2 state3"};
    if (kind == "VALUEBAR")
        return {
            "DarkRed", "Red", "NONE", "NONE", "LGrey", "Black", widget.width == 150 ? "groove" : "groove110",
            "knob",    own};
    if (kind.starts_with("LISTBOX"))
        return {"Black",       "LGrey",         "JBoxOutLine", "DarkRed",   "JHighLightText",
                "JRubberText", "JRubberTextDn", "NONE",        "NONE",      "thumb",
                "arrowup_up",  "arrowup_dn",    "arrowdn_up",  "arrowdn_dn"};
    if (kind.starts_with("EDITBOX")) return {"Black", "White", "LGrey"};
    if (kind == "GROUPBOX" && own.starts_with("NetColour")) return {own, "Black", "NONE"};
    // The size in the name means that each new size of frame brings a picture of its own, without
    // a list to keep by hand.
    if (const std::string frame = dialogPicture(widget); !frame.empty()) return {"Black", "DarkRed", frame};
    if (kind == "GROUPBOX") return {"Black", "DarkRed", own.empty() ? "NONE" : own};
    if (kind == "ANIMATION") return {own};
    // A kind without a rule gets no lines at all, only its place, size and commands. A new kind
    // therefore needs a case above if it has fields of its own.
    return {};
}

std::vector<std::uint8_t> uilFile(const Page& page) {
    // This first line is counted like the rest, so the number at the head of the file includes it.
    std::vector<std::string> lines{"// " + page.name};
    for (const Widget& widget : page.widgets) {
        lines.push_back(widget.kind + " " + widget.name);
        if (widget.kind != "BACKGROUND") {
            lines.push_back(std::to_string(widget.x) + ", " + std::to_string(widget.y));
            lines.push_back(std::to_string(widget.width) + ", " + std::to_string(widget.height));
            for (std::string& field : fixedFields(page, widget)) lines.push_back(std::move(field));
            // Cuts the commands at each ";" into lines. In "JumpToMenu SKIRMISH;EnterActions" the
            // first cut is at 19 and the next piece starts at 20. There find gives npos, min makes
            // it the size, 32, and start becomes 33, which ends the loop. Empty commands add no
            // line.
            for (std::size_t start = 0; start < widget.commands.size();) {
                const std::size_t end = std::min(widget.commands.find(';', start), widget.commands.size());
                lines.push_back(widget.commands.substr(start, end - start));
                start = end + 1;
            }
        }
        // Repeats the whole kind with its ending, as in END_TEXTBOX_L. Backgrounds are closed as
        // well, right after their name.
        lines.push_back("END_" + widget.kind);
    }
    ByteWriter out;
    // The count can be written only now that all lines are gathered. Each line then follows its
    // own length, which has 16 bits, so a line must stay below 65536 bytes.
    out.u32(static_cast<std::uint32_t>(lines.size()));
    for (const std::string& line : lines) {
        out.u16(static_cast<unsigned>(line.size()));
        out.text(line);
    }
    // A member of a local object is not moved by itself on return; without std::move the bytes
    // would be copied.
    return std::move(out.bytes);
}

struct ColourRow {
    std::string_view name;
    std::uint32_t rgb;
};
// The colour names that fixedFields writes are looked for among these, so a new name there needs a
// row here. The names of the check boxes do not tell the colour: colourRedCheck stands for
// NetColour0, which is 3860d6, a blue.
constexpr ColourRow kColours[] = {{"White", 0xffffff},
                                  {"Black", 0x100c0a},
                                  {"LGrey", 0xd8ccb8},
                                  {"Red", 0xa04028},
                                  {"LightRed", 0xd87850},
                                  {"DarkRed", 0x602818},
                                  {"VDarkRed", 0x301410},
                                  {"JBoxOutLine", 0x805038},
                                  {"JHighLightText", 0xffe0a0},
                                  {"JRubberText", 0xe0c090},
                                  {"JRubberTextDn", 0xffffff},
                                  {"ButtonUpColour", 0xf0e0c0},
                                  {"ButtonDownColour", 0xffffff},
                                  {"NetColour0", 0x3860d6},
                                  {"NetColour1", 0xc82828},
                                  {"NetColour2", 0x32aa46},
                                  {"NetColour3", 0x9646be},
                                  {"NetColour4", 0x969696},
                                  {"NetColour5", 0x8c6034},
                                  {"NetColour6", 0xe2b82e},
                                  {"NetColour7", 0xe6e6e6}};

void writeTables(const std::filesystem::path& uiData) {
    ByteWriter menus;
    // The number of records comes first, then for each page its name, its file's name and 8 bytes
    // of filling. The file's name is put together as in writePages, and both must change together.
    menus.u32(static_cast<std::uint32_t>(allPages().size()));
    // A length of 16 bits and then the text, the same form as the lines in uilFile.
    const auto string = [](ByteWriter& out, std::string_view text) {
        out.u16(static_cast<unsigned>(text.size()));
        out.text(text);
    };
    for (const Page& page : allPages()) {
        string(menus, page.name);
        string(menus, page.name + ".uil");
        menus.fill(8);
    }
    writeFile(uiData / "menus.uib", menus.bytes);

    ByteWriter colours;
    colours.u32(static_cast<std::uint32_t>(std::size(kColours)));
    for (const ColourRow& row : kColours) {
        string(colours, row.name);
        colours.u32(row.rgb);
    }
    writeFile(uiData / "colours.uib", colours.bytes);
}

// Who holds which land, what is offered next, and how its score counts, for each house and step.
std::vector<std::uint8_t> campaignTable() {
    // Ten records for each of the three houses, one after the other and with no count or name in
    // front. Adding, dropping or widening a field moves all that follows it.
    ByteWriter out;
    for (int house = 0; house < 3; ++house) {
        const std::string letter(1, kLetters[static_cast<std::size_t>(house)]);
        for (int step = 0; step < 10; ++step) {
            // Two lands are offered at each step from 1 on: 1 and 2 at step 1, 3 and 4 at step 2,
            // up to 17 and 18 at step 9. Step 0 offers none and writes 0 for both.
            const int first = step == 0 ? 0 : 2 * step - 1;
            out.u8(static_cast<unsigned>(first));
            out.u8(static_cast<unsigned>(step == 0 ? 0 : first + 1));
            for (int version = 1; version <= 2; ++version)
                out.field(step == 0 ? "" : letter + std::to_string(step) + "V" + std::to_string(version), 5);
            out.fill(24); // the pointers stand where each land has its own
            // The others take land in the east as the war goes on.
            for (int owner = 0; owner < 3; ++owner) {
                const int land = owner == house ? 0 : 19 + step - (owner < house ? 0 : 1);
                // There are 27 lands, as many as writeMenuPictures draws for each house. 19 + 9 =
                // 28 at the last step would pass the end, so 0, which also stands for no land
                // elsewhere in the record, is written in its place.
                out.u8(static_cast<unsigned>(land > 27 ? 0 : land));
                out.fill(2);
            }
            out.fill(3);
            // The float goes out as its own 32 bits and not as a rounded number. Step 5 gets 2,
            // all others 1.
            out.u32(std::bit_cast<std::uint32_t>(step == 5 ? 2.0f : 1.0f));
            // Counts round from the house itself, so its own number comes first: house 1 writes 1,
            // 2, 0.
            for (int group = 0; group < 3; ++group) out.i32((house + group) % 3);
            out.field("GLOBE", 60);
            out.field("NONE", 60);
            out.field("NONE", 60);
            // Skips the first two rows, OPTIONS and SCORE, and goes round the other 15. House 1 at
            // step 4 gives 2 + 7 % 15 = 9, SPICESCT. The 15 must follow the length of the track
            // table: with fewer rows the index would run past its end.
            out.field(trackRows()[static_cast<std::size_t>(2 + (step + 3 * house) % 15)].file, 12);
            // Step 0 has no battle of its own and borrows the enemy of step 1.
            out.i32(enemyOf(house, std::max(step, 1))); // whose colour the score shows
        }
    }
    return std::move(out.bytes);
}

std::vector<std::uint8_t> tgaFile(const Frame& picture) {
    // An uncompressed TGA: a header of 2 + 1 + 9 + 2 + 2 + 1 + 1 = 18 bytes, then the pixels as
    // they are, since 16-bit TGA also keeps five bits for each colour. There is no picture name
    // and no palette in between.
    ByteWriter out;
    out.fill(2);
    out.u8(2);
    out.fill(9);
    out.u16(static_cast<unsigned>(picture.width));
    out.u16(static_cast<unsigned>(picture.height));
    out.u8(16);
    out.u8(0x20); // from the top
    for (const std::uint16_t pixel : picture.rgb555) out.u16(pixel);
    return std::move(out.bytes);
}

std::vector<std::uint8_t> bmpFile(const Frame& picture) {
    // BMP lines must fill whole groups of four bytes. A width of 5 needs 15 bytes and is rounded
    // up to 16; the missing byte is added after each line below.
    const std::size_t line = (static_cast<std::size_t>(picture.width) * 3 + 3) / 4 * 4;
    const auto size = static_cast<std::uint32_t>(line * static_cast<std::size_t>(picture.height));
    ByteWriter out;
    out.text("BM");
    // 54 is the file header of 14 bytes and the picture header of 40. It is also where the pixels
    // begin, so it is written again two fields on.
    out.u32(54 + size);
    out.u32(0);
    out.u32(54);
    out.u32(40);
    out.i32(picture.width);
    out.i32(picture.height);
    out.u16(1);
    out.u16(24);
    out.u32(0);
    out.u32(size);
    out.fill(16);
    // A positive height in a BMP means that the bottom line comes first, while the frame is kept
    // from the top down.
    for (int y = picture.height - 1; y >= 0; --y) {
        for (int x = 0; x < picture.width; ++x) {
            const std::uint16_t pixel = picture.rgb555[static_cast<std::size_t>(y * picture.width + x)];
            // Blue sits in the lowest five bits and BMP wants blue, green, red, so the shifts
            // rise. Each part is stretched from 0..31 to 0..255: 31 gives 255 and 16 gives 131.
            for (const int shift : {0, 5, 10})
                out.u8(static_cast<unsigned>((pixel >> shift & 31) * 255 / 31));
        }
        out.fill(line - static_cast<std::size_t>(picture.width) * 3);
    }
    return std::move(out.bytes);
}

void writeMenuPictures(const std::filesystem::path& folder) {
    std::vector<std::string> files{
        "Title.tga",      "MULTIUI.TGA",    "back.tga",       "back.BMP",    "VACCT.TGA",
        "MACCT.TGA",      "IACCT.TGA",      "MISBACK.tga",    "globe.tga",   "torvmap.BMP",
        "vlback.tga",     "mkback.tga",     "ivback.tga",     "VLLOGO.BMP",  "MKLOGO.BMP",
        "IVLOGO.BMP",     "tick.BMP",       "cross.BMP",      "thumb.tga",   "arrowup_up.tga",
        "arrowup_dn.tga", "arrowdn_up.tga", "arrowdn_dn.tga", "state0.BMP",  "state1.BMP",
        "state2.BMP",     "state3.BMP",     "lamp.tga",       "VLpoint.BMP", "MKpoint.BMP",
        "IVpoint.BMP",    "hs_table.tga",   "mp_vl.tga",      "mp_mk.tga",   "mp_iv.tga",
        "vl_score.tga",   "mk_score.tga",   "iv_score.tga"};
    // Most widgets have no dialog picture, and for them the name is just ".tga", which is passed
    // over. Many pages share menuCover, so a name already in the list is not added twice.
    for (const Page& page : allPages())
        for (const Widget& widget : page.widgets)
            if (const std::string file = dialogPicture(widget) + ".tga";
                file != ".tga" && !std::ranges::contains(files, file))
                files.push_back(file);
    // Names that fixedFields or the pages ask for without an ending. A picture newly used there
    // must be added here, or no file will be written for it.
    for (const std::string_view name : {"titled", "panel", "widepanel", "groove", "groove110", "knob"})
        files.push_back(std::string(name) + ".tga");
    for (const std::string_view name : {"but1", "but2", "but3", "but4", "But8"}) {
        files.push_back(std::string(name) + "_up.tga");
        files.push_back(std::string(name) + "_dn.tga");
    }
    // Three letters, two rows and three colours make 18 files, from u1_b.tga to s2_g.tga.
    for (const char what : std::string_view("ubs"))
        for (const char row : std::string_view("12"))
            for (const char colour : std::string_view("brg"))
                files.push_back(std::string(1, what) + row + "_" + colour + ".tga");
    // Each land is drawn once for each house, 81 pictures in all. menuPicture gets just the stem,
    // such as V12, because the folder falls away with it.
    for (const char letter : kLetters)
        for (int land = 1; land <= 27; ++land)
            files.push_back("Regions/" + std::string(1, letter) + std::to_string(land) + ".BMP");

    for (const std::string& file : files) {
        const std::filesystem::path path = folder / file;
        // The picture is chosen by the name in capitals without its ending, so back.tga and
        // back.BMP hold the same one in two formats.
        const Frame picture = menuPicture(upper(path.stem().string()));
        // The list mixes .tga and .TGA, so the ending is compared in capitals. Whatever is not a
        // BMP is written as a TGA.
        writeFile(path, upper(path.extension().string()) == ".BMP" ? bmpFile(picture) : tgaFile(picture));
    }
}

} // namespace

const Texts& pageTexts() {
    static const Texts texts = [] {
        Texts all;
        for (const Page& page : allPages()) {
            for (const Widget& widget : page.widgets) {
                // The same two tests decide in fixedFields between a text box's key and NoText.
                // The Debug button, picture names, value ranges and colours stay out.
                if (isText(widget) && !widget.content.empty())
                    all.emplace_back(keyOf(page, widget), widget.content);
            }
        }
        return all;
    }();
    return texts;
}

void writePages(const std::filesystem::path& data) {
    const std::filesystem::path uiData = data / "UI_DATA";
    // The pages must be written under the names that menus.uib lists. The steps here write
    // different files and share only the finished list of pages, so their order is free.
    for (const Page& page : allPages()) writeFile(uiData / (page.name + ".uil"), uilFile(page));
    writeTables(uiData);
    writeFile(uiData / "campaign.uib", campaignTable());
    writeMenuPictures(data / "UI_GFX");
}

} // namespace sampledata
