// What changes on a page of the original look while it is open. Its layout file only says how the page looks.
// Keys are the names of widgets as the layout file spells them.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

namespace vyr::platform {

// A sound that a page asks for.
struct MenuSound {
    std::string name;
    bool speech = false; // waits for the lines before it
};

struct UilList {
    std::vector<std::string> rows;
    std::vector<bool> dimmed, highlighted; // by row; may be shorter than `rows`
    int selected = -1;
    int top = 0;            // first visible row
    bool selectable = true; // false: the list only scrolls
};

// What the player has set on a page; kept from frame to frame.
struct UilState {
    std::map<std::string, bool> checks;
    std::map<std::string, int> values; // of bars, and the states of boxes with several
    std::map<std::string, UilList> lists;
    std::map<std::string, std::string> edits; // in the active code page
    std::string focus;                        // the edit box that is typed into; empty: none
};

// What the program changes on a page; made anew for every drawing.
struct UilOverrides {
    std::map<std::string, std::string> texts; // in place of the layout's; an empty one counts too
    std::set<std::string> hidden;
    std::set<std::string> disabled;
    bool passive = false; // the whole page takes no input
};

// What the last drawing of a page reported: names of widgets, or nothing.
struct UilEvents {
    std::string clicked;      // a button
    std::string toggled;      // a check box or a box with several states
    std::string valueChanged; // a bar
    std::string rowSelected;  // a list; also with the keyboard
    std::string rowActivated; // a list whose row was clicked twice
    std::string textChanged;  // an edit box
};

} // namespace vyr::platform
