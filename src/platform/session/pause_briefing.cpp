// The briefing of the mission, to be read again: from the game's own recap page, else from what the start
// brought along.
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/data/ui_pages.h"
#include "formats/text/languages.h"
#include "platform/session/session.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cctype>
#include <cmath>

namespace vyr::platform {

using render::rgba;
using render::tr;

namespace {

// In bytes of UTF-8, so a letter outside ASCII counts as two or more.
constexpr std::size_t kLongestTitle = 39;
// The space belongs to the prefix; what follows it is taken whole as the key of the text.
constexpr std::string_view kTextCommand = "EnterText ";

// A text of the game for a page, in UTF-8.
std::string textOf(const formats::StringTable& table, const std::string& key) {
    // An unknown key gives an empty text, which buildBriefing takes as the place for the mission's
    // own briefing.
    const auto found = table.index.find(key);
    if (found == table.index.end()) return {};
    std::string text = table.entries[found->second].second;
    std::erase(text, '\r');
    // Must come before the conversion: in UTF-8 this byte can be part of a longer character and
    // would be torn out of it.
    std::ranges::replace(text, '\xac', '\n'); // the older game's line break
    return formats::lang::toUtf8(text, formats::lang::activeCodepage());
}

// Trims spaces and line breaks at both ends and puts an empty line between paragraphs. A blank
// paragraph adds nothing, so the text stays empty until there is something to read, which
// hasBriefing relies on.
void addParagraph(std::string& text, std::string_view paragraph) {
    const std::size_t first = paragraph.find_first_not_of(" \r\n");
    if (first == std::string_view::npos) return;
    paragraph = paragraph.substr(first, paragraph.find_last_not_of(" \r\n") - first + 1);
    if (!text.empty()) text += "\n\n";
    text += paragraph;
}

} // namespace

// "V3V2": a house, the number of its mission, and a variant.
std::string Session::recapFile() const {
    using formats::names::kHouseInitials;
    if (!data->isMission) return {};
    if (data->start.origin > 2) {
        // Clamped because it is used as an index: a house of 5 would read entry 2.
        const auto house = static_cast<std::size_t>(std::clamp(ownSide().house, 0, 2));
        return std::string("IG") + kHouseInitials[house] + "0MIS";
    }
    const std::string& map = data->start.map;
    // Gives 0 past the end of the name, so the checks below need no bounds of their own and the
    // digit loop stops there. The cast is needed because toupper must not get a negative char.
    const auto upper = [&](std::size_t i) {
        return i < map.size() ? std::toupper(static_cast<unsigned char>(map[i])) : 0;
    };
    const char house = static_cast<char>(upper(0));
    // Steps over the digits after the house. For "V12V2" it ends at 3, where the second V stands,
    // and the name becomes "IGV12MIS". No digit, no V after them or an unknown house gives an
    // empty name; what follows the V is not looked at.
    std::size_t end = 1;
    while (std::isdigit(upper(end))) ++end;
    if (end == 1 || upper(end) != 'V' || !kHouseInitials.contains(house)) return {};
    return std::string("IG") + house + map.substr(1, end - 1) + "MIS";
}

// Fills the title and text on the first call only, so callers may ask in every frame. The flag is
// set before the work, so a page that failed to load is not tried again. Outside a mission both
// stay empty.
void Session::buildBriefing() {
    if (std::exchange(briefing_.built, true) || !data->isMission) return;
    bool startUsed = false; // the page has a place for the text that came with the mission
    const std::string folder = formats::findFileNoCase(data->dataDir, "UI_DATA");
    const std::string path = folder.empty() ? "" : formats::findFileNoCase(folder, recapFile() + ".uil");
    formats::UilPage page;
    try {
        if (!path.empty()) page = formats::loadUil(path);
    } catch (const std::exception& error) {
        // A page that cannot be read is left empty, so the loop finds nothing and the text from
        // the start is used at the end.
        SDL_Log("%s: %s", path.c_str(), error.what());
    }
    bool first = true;
    for (const formats::UilWidget& widget : page.widgets) {
        if (widget.kind != "LISTBOX") continue;
        for (const std::string& command : widget.commands()) {
            if (!command.starts_with(kTextCommand)) continue;
            std::string text = textOf(data->text, command.substr(kTextCommand.size()));
            // Only the first empty text is replaced by the start's briefing; the exchange runs
            // just when the text is empty, so later gaps add nothing and the briefing cannot
            // appear twice.
            const bool fromStart = text.empty() && !std::exchange(startUsed, true);
            if (fromStart) text = data->start.briefing; // a briefing, however short
            // Only the very first text of the page can be the title, and only if it is a single
            // line of at most 39 bytes. A first text of 60 bytes becomes an ordinary paragraph.
            const bool heading =
                first && !fromStart && !text.empty() && !text.contains('\n') && text.size() <= kLongestTitle;
            first = false;
            if (heading)
                briefing_.title = text;
            else
                addParagraph(briefing_.text, text);
        }
    }
    // Also reached when the page gave a title but no text.
    if (!startUsed && briefing_.text.empty()) addParagraph(briefing_.text, data->start.briefing);
}

// A title alone does not count. The main page calls this in each frame to decide on its row, and
// the first call reads the page file.
bool Session::hasBriefing() {
    buildBriefing();
    return !briefing_.text.empty();
}

// The options and slots must be closed here, since drawPauseMenu looks at them first and would
// show them instead.
void Session::openBriefing() {
    pause_.briefing = true;
    pause_.options = false;
    pause_.slots = SlotPage::None;
    pause_.briefingScroll = 0;
}

void Session::drawPauseBriefing(Ui& ui) {
    buildBriefing();
    const auto w = static_cast<float>(outputWidth), h = static_cast<float>(outputHeight);
    const float b = pageScale(), s = ui.labelScale, line = ui.textHeight(s);
    const float width = std::min(w - 20, 680 * b), height = std::min(h - 20, 560 * b);
    const SDL_FRect panel = pausePanel(ui, width, height);
    const float middle = panel.x + width / 2, left = panel.x + 20 * b;
    ui.text(tr("MISSION BRIEFING"), middle, panel.y + 14 * b, rgba(240, 180, 84), s, Align::Centre);
    float y = panel.y + 14 * b + line + 6 * b;
    ui.text(ui.ellipsize(title(), width - 40 * b, s + 1), middle, y, rgba(255, 214, 140), s + 1,
            Align::Centre);
    y += ui.textHeight(s + 1) + 4 * b;
    // Left out when the line above already contains it.
    if (!briefing_.title.empty() && !title().contains(briefing_.title)) {
        ui.text(ui.ellipsize(briefing_.title, width - 40 * b, s), middle, y, rgba(176, 156, 124), s,
                Align::Centre);
        y += line + 4 * b;
    }
    y += 6 * b;
    ui.fill({left, y, width - 40 * b, 1}, rgba(150, 102, 52, 180));

    // At least 20 pixels high, however little the headings leave on a low window.
    const SDL_FRect area{left, y + 10 * b, width - 50 * b,
                         std::max(20.0f, panel.y + height - 80 * b - (y + 10 * b))};
    const std::string_view text =
        briefing_.text.empty() ? std::string_view(tr("(No briefing text.)")) : briefing_.text;
    const Colour colour = rgba(238, 224, 196);
    // This pass is for the height alone. It needs the same width and scale as the drawing below,
    // or the lines would break elsewhere and the scroll range would be wrong.
    const float content = ui.wrapped(text, {area.x, area.y, area.w, 1'000'000}, colour, s, 0, false).height;
    pause_.briefingScroll += 2 * (line + 2) * static_cast<float>(ui.navY);
    ui.beginScroll(area, pause_.briefingScroll, content + 6 * b, std::max(5 * b, 4.0f));
    ui.wrapped(text, area, colour, s, pause_.briefingScroll);
    ui.endScroll();

    const SDL_FRect back{middle - 100 * b, panel.y + height - 60 * b, 200 * b, 40 * b};
    // The hint goes once less than a pixel is left below: with 500 pixels of content in an area of
    // 300, it is gone at a scroll of 200. It is also left out where it would touch the button.
    if (content + 6 * b - 1 > pause_.briefingScroll + area.h) {
        const char* hint = tr("(scroll for more)");
        const float right = panel.x + width - 20 * b;
        if (right - ui.textWidth(hint, s) > back.x + back.w + 8 * b)
            ui.text(hint, right, back.y + (back.h - line) / 2, rgba(176, 156, 124), s, Align::Right);
    }
    if (!ui.button(back, tr("Back"), ButtonStyle::Emphasised) && !ui.back) return;
    ui.back = false;
    pause_.briefing = false;
    // Back to the row that led here: in drawPauseMain Resume is 0, Options 1 and the briefing 2.
    ui.focus = 2;
    ui.focusHold = 2;
}

} // namespace vyr::platform
