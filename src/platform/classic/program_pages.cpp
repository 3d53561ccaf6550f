/*
 * Builds pages from copies of the older game's widgets, giving them new names, places, commands
 * and pictures. programPage chooses by name: the missions and settings pages are copied whole and
 * then extended, while four others are assembled by ListPage. ListPage's begin has to succeed
 * first, because its other methods copy the widgets that it finds. When a needed widget is
 * missing, a list page yields nothing, but the missions and settings pages come back as plain
 * copies.
 */
#include "platform/classic/program_pages.h"

#include <algorithm>
#include <array>
#include <utility>

namespace vyr::platform {

using formats::UilPage;
using formats::UilWidget;

namespace {

constexpr std::size_t kCaption = 0, kPicture = 7, kPressedPicture = 8; // fields of a button
constexpr int kFrameTop = 50, kFrameBottom = 354;
constexpr int kMirror = 570; // the sum of where the two lowest buttons stand

// Size, variant and fields stay those of the source, which is what gives the new widget the older
// game's look.
UilWidget copyAt(const UilWidget& widget, std::string name, int x, int y) {
    UilWidget copy = widget;
    copy.name = std::move(name);
    copy.x = x, copy.y = y;
    return copy;
}

// Only the fields that every widget of its kind has, then the command.
void setCommand(UilWidget& widget, std::string command) {
    // Cutting at the fixed fields removes all the commands of the copied widget, so that the new
    // one is the only one left.
    widget.fields.resize(UilWidget::fixedFields(widget.kind));
    widget.fields.push_back(std::move(command));
}

// The caption is set when the page is drawn.
UilWidget button(const UilWidget& like, std::string name, int x, int y, std::string command,
                 const std::string& picture = {}) {
    UilWidget made = copyAt(like, std::move(name), x, y);
    setCommand(made, std::move(command));
    made.fields[kCaption] = "NoText";
    // With no picture named, the copy keeps the pictures of the button it is made from. They are
    // written by index, so that button's kind must have fields up to kPressedPicture.
    if (!picture.empty()) {
        made.fields[kPicture] = picture + "_up";
        made.fields[kPressedPicture] = picture + "_dn";
    }
    return made;
}

// The page that two lists share: on the left what there is, on the right what the chosen row is about.
class ListPage {
public:
    // False: the older game's pages lack what it is made from.
    bool begin(const OriginalPages& original) {
        const UilPage* missions = original(pages::kMissions);
        const UilPage* load = original(pages::kLoad);
        if (!missions || !load) return false;
        const UilWidget* title = missions->find("msg");
        cancel_ = missions->find("cancel");
        list_ = load->find("loadListBox");
        if (!title || !cancel_ || !list_) return false;
        // Of the missions page only the backgrounds are taken over, then its message line as the
        // title. The new name "title" is the one languageOverrides sets a text for.
        std::ranges::copy_if(missions->widgets, std::back_inserter(page.widgets),
                             [](const UilWidget& widget) { return widget.kind == "BACKGROUND"; });
        page.widgets.push_back(copyAt(*title, "title", title->x, title->y));
        return true;
    }
    void tab(std::string name, int x, std::string command) {
        page.widgets.push_back(button(*cancel_, std::move(name), x, 46, std::move(command), "but3"));
    }
    void lists(int top, std::string left, int leftWidth, std::string right) {
        constexpr int kLeft = 18, kGap = 12, kRight = 622;
        // With a left width of 292 the right frame starts at 18 + 292 + 12 = 322 and is 300 wide,
        // and its list, 4 in from each side, is 292.
        const int rightX = kLeft + leftWidth + kGap;
        frame("listFrame", kLeft, top, leftWidth);
        frame("infoFrame", rightX, top, kRight - rightX);
        list(std::move(left), kLeft + 4, top + 4, leftWidth - 8);
        list(std::move(right), rightX + 4, top + 4, kRight - rightX - 8);
    }
    // "cancel" keeps its place and its commands, and the other button mirrors it: were cancel at
    // 400, the other would stand at 570 - 400 = 170.
    void cancelAnd(std::string name, std::string command) {
        page.widgets.push_back(*cancel_);
        page.widgets.push_back(
            button(*cancel_, std::move(name), kMirror - cancel_->x, cancel_->y, std::move(command)));
    }
    void between(std::string name, int x, std::string command, const std::string& picture = {}) {
        page.widgets.push_back(button(*cancel_, std::move(name), x, cancel_->y, std::move(command), picture));
    }
    void playAs() { between("playAs", 251, "VyrCyclePlayAs", "but3"); }

    UilPage page;

private:
    void frame(std::string name, int x, int top, int width) {
        page.widgets.push_back({.kind = "GROUPBOX",
                                .variant = {},
                                .name = std::move(name),
                                .x = x,
                                .y = top,
                                .width = width,
                                .height = kFrameBottom - top,
                                .fields = {"Black", "DarkRed", "NONE"}});
    }
    void list(std::string name, int x, int y, int width) {
        UilWidget made = copyAt(*list_, std::move(name), x, y);
        made.width = width;
        // Ends 4 above the frame's bottom, like the margin at its top: a frame from 50 has its
        // list at 54, 296 high, down to 350.
        made.height = kFrameBottom - 4 - y;
        made.fields.resize(UilWidget::fixedFields(made.kind));
        page.widgets.push_back(std::move(made));
    }

    // Both point into the older game's pages and not into page.widgets, whose elements move as it
    // grows. Those pages have to stay in place while the page is being built.
    const UilWidget* cancel_ = nullptr;
    const UilWidget* list_ = nullptr;
};

UilPage missionsPage(const UilPage& original) {
    UilPage page = original;
    // The new button gets the position and look of "Survival", which itself stays in the page.
    if (const UilWidget* survival = original.find("Survival"))
        page.widgets.push_back(
            button(*survival, "customMissions", survival->x, survival->y, "JumpToMenu VYR_COMMUNITY"));
    return page;
}

UilPage settingsPage(const UilPage& original) {
    UilPage page = original;
    const UilWidget* box = original.find("8bit");
    const UilWidget* label = original.find("8bitText");
    const UilWidget* done = original.find("done");
    // Checked before anything is added, so the page is either extended in full or left as it was.
    if (!box || !label || !done) return page;

    int y = 194;
    // enterSettings and settingsEvent use these same names for the checks, and settingsOverrides
    // uses them with "Text" added, so a name has to change in all of these places. The rows stand
    // at 194, 210, 226 and 242.
    for (const std::string name : {"fullscreen", "smoothMotion", "modernMouse", "cutscenes"}) {
        UilWidget check = copyAt(*box, name, box->x, y);
        // The word TOGGLE is what makes checkBox switch the box off again at a second click.
        setCommand(check, "SetValueBFTo gVyr TOGGLE");
        page.widgets.push_back(std::move(check));
        UilWidget text = copyAt(*label, name + "Text", 280, y + 1);
        text.variant = "_L";
        text.width = 130;
        page.widgets.push_back(std::move(text));
        y += 16;
    }

    // Below them the preset alone, then two columns of narrower buttons that "done" ends.
    constexpr int kLeft = 240, kRight = 321, kWidth = 80;
    page.widgets.push_back(button(*done, "graphics", done->x, 260, "VyrCycleGraphics", "but3"));
    const auto small = [&](std::string name, int x, int at, std::string command) {
        UilWidget made = button(*done, std::move(name), x, at, std::move(command), "But8");
        made.width = kWidth;
        page.widgets.push_back(std::move(made));
    };
    small("artPack", kLeft, 282, "JumpToMenu VYR_ARTPACK");
    small("resolution", kRight, 282, "VyrCycleResolution");
    small("gameSettings", kLeft, 304, "JumpToMenu OPTIONS");
    small("language", kRight, 304, "JumpToMenu VYR_LANGUAGE");
    small("dataFolder", kLeft, 326, "JumpToMenu VYR_DATAFOLDER");
    // New widgets were only appended, so "done" has the same index in the copy as in the original.
    // The reference is taken after the last of them, since a further push_back could move the
    // widgets and leave it dangling.
    UilWidget& end = page.widgets[static_cast<std::size_t>(done - original.widgets.data())];
    end.x = kRight, end.y = 326, end.width = kWidth;
    // Only ever lengthens the fields, so the button keeps its own command.
    end.fields.resize(std::max(end.fields.size(), kPressedPicture + 1));
    end.fields[kPicture] = "But8_up";
    end.fields[kPressedPicture] = "But8_dn";
    return page;
}

} // namespace

std::optional<UilPage> programPage(std::string_view name, const OriginalPages& original) {
    if (name == pages::kMissions || name == pages::kSettings) {
        const UilPage* from = original(std::string(name));
        if (!from) return {};
        return name == pages::kMissions ? missionsPage(*from) : settingsPage(*from);
    }

    ListPage made;
    if (name == pages::kLanguage) {
        if (!made.begin(original)) return {};
        made.lists(kFrameTop, "langList", 232, "langInfo");
        made.cancelAnd("select", "VyrApplyLanguage");
        // languageOverrides hides this button unless the selected language is a Russian one.
        made.between("ruText", 285, "VyrToggleRuText");
    } else if (name == pages::kCustomMissions) {
        if (!made.begin(original)) return {};
        made.lists(kFrameTop, "missionList", 292, "briefList");
        made.cancelAnd("start", "VyrStartCustomMission");
        made.playAs();
    } else if (name == pages::kCommunity) {
        if (!made.begin(original)) return {};
        made.tab("tabCampaigns", 22, "VyrCommunityTab 0");
        made.tab("tabMaps", 326, "VyrCommunityTab 1");
        // Starts at 70 instead of kFrameTop to leave room for the tabs at 46.
        made.lists(70, "mainList", 292, "infoList");
        made.cancelAnd("start", "VyrCommunityGo");
        made.playAs();
    } else if (name == pages::kCommunityCampaign) {
        if (!made.begin(original)) return {};
        made.lists(kFrameTop, "mainList", 292, "infoList");
        made.cancelAnd("start", "VyrCommunityStart");
        made.playAs();
    } else {
        return {};
    }
    // A member is not moved out by a plain return, so without the move all the widgets would be
    // copied.
    return std::move(made.page);
}

} // namespace vyr::platform
