/*
 * Reads the user interface's page files, menu list and colour table. parseUil walks through
 * counted strings as lines of text: beginWidget opens a widget, the lines after it fill position,
 * size and fields, and a line starting with "END_" closes it. The kKinds table says how many of
 * those fields describe a widget; commands returns what follows them. parseMenus and
 * parseUiColours share readTable and differ only in how they read a value.
 */
#include "formats/data/ui_pages.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

namespace vyr::formats {

namespace {

struct Kind {
    std::string_view name;
    // How many entries at the front of UilWidget::fields describe the widget before its commands
    // begin.
    std::size_t fixedFields;
};
// Where one name begins with another, the longer one stands first.
constexpr std::array<Kind, 14> kKinds{{{"BACKGROUND", 0},
                                       {"GROUPBOX", 3},
                                       {"TEXTBOX", 5},
                                       {"TOGGLEBUTTON", 10},
                                       {"BUTTON", 9},
                                       {"ANIMATION", 1},
                                       {"MOVIE", 0},
                                       {"LISTBOXEMPTYSLOT", 14},
                                       {"LISTBOX", 14},
                                       {"CHECKBOX", 5},
                                       {"MULTISTATEBOX", 4},
                                       {"EDITBOXFOCUS", 3},
                                       {"EDITBOX", 3},
                                       {"VALUEBAR", 9}}};

// Two numbers with blanks or commas between them.
void readPair(const std::string& line, std::int32_t& first, std::int32_t& second) {
    char* end = nullptr;
    first = static_cast<std::int32_t>(std::strtol(line.c_str(), &end, 10));
    // strtol leaves end behind the first number, and the separators are stepped over from there:
    // "12, 34" gives 12 and 34, while "12" alone gives 12 and 0.
    end += std::strspn(end, " \t,");
    second = static_cast<std::int32_t>(std::strtol(end, nullptr, 10));
}

bool beginWidget(UilPage& page, std::string_view line) {
    // Limited to the line's length, because substr further down would throw for npos.
    const std::size_t space = std::min(line.find(' '), line.size());
    const std::string_view word = line.substr(0, space);
    for (const Kind& kind : kKinds) {
        if (!word.starts_with(kind.name)) continue;
        const std::string_view variant = word.substr(kind.name.size());
        // "BUTTON_SMALL ok" gives the kind BUTTON, the variant "_SMALL" and the name "ok".
        // "BUTTONS" is no BUTTON, since what follows the kind must begin with an underscore.
        if (!variant.empty() && variant.front() != '_') continue;
        const std::string_view name = trim(line.substr(space));
        UilWidget& widget = page.widgets.emplace_back();
        widget.kind = kind.name;
        widget.variant = variant;
        widget.name = name.substr(0, name.find_first_of(" \t"));
        return true;
    }
    return false;
}

// A count, then as many entries of a name and what `read` takes; a file may end early behind a whole entry.
template<class Value, class Read>
std::unordered_map<std::string, Value> readTable(std::span<const std::uint8_t> bytes, Read read) {
    ByteReader reader(bytes);
    std::unordered_map<std::string, Value> table;
    for (std::uint32_t left = reader.u32(); left > 0 && reader.remaining() > 0; left--) {
        std::string name = readString(reader);
        // If a name comes twice, the later value wins.
        table.insert_or_assign(std::move(name), read(reader));
    }
    return table;
}

} // namespace

std::size_t UilWidget::fixedFields(std::string_view kind) {
    const auto found = std::ranges::find(kKinds, kind, &Kind::name);
    // An unknown kind has no describing fields, so commands would return its whole list.
    return found == kKinds.end() ? 0 : found->fixedFields;
}

const std::string& UilWidget::field(std::size_t index) const {
    // Static, so that the reference returned for a missing field stays valid after the call.
    static const std::string kNone;
    return index < fields.size() ? fields[index] : kNone;
}

std::vector<std::string> UilWidget::commands() const {
    // A widget cut short may have fewer fields than its kind asks for, and then has no commands. A
    // BUTTON with 11 fields has two, the tenth and eleventh.
    const std::size_t first = std::min(fixedFields(kind), fields.size());
    return {fields.begin() + static_cast<std::ptrdiff_t>(first), fields.end()};
}

// Gives the first widget of that name. The pointer leads into the vector, so adding widgets can
// make it invalid.
const UilWidget* UilPage::find(std::string_view name) const {
    const auto found = std::ranges::find(widgets, name, &UilWidget::name);
    return found == widgets.end() ? nullptr : &*found;
}

UilPage parseUil(std::span<const std::uint8_t> bytes) {
    ByteReader reader(bytes);
    UilPage page;
    int line = -1; // within the open widget; below zero none is open
    for (std::uint32_t left = reader.u32(); left > 0 && reader.remaining() > 0; left--) {
        const std::string whole = readString(reader);
        // The comment is cut off before trimming, so that blanks in front of it go as well.
        const std::string text(trim(std::string_view(whole).substr(0, whole.find("//"))));
        if (line < 0) {
            // Text outside a widget that opens none is passed over.
            if (beginWidget(page, text)) line = 0;
            continue;
        }
        UilWidget& widget = page.widgets.back();
        if (text.starts_with("END_")) {
            // Back to the state in which the next line may open a widget.
            line = -1;
        } else if (widget.kind != "BACKGROUND") {
            // After the opening line, "10, 20" sets the position, "80, 24" the size, and the third
            // line becomes field 0. Empty lines count too, so a blank field keeps its place and
            // the later ones keep their index.
            if (line == 0) readPair(text, widget.x, widget.y);
            if (line == 1) readPair(text, widget.width, widget.height);
            if (line > 1) widget.fields.push_back(text);
            line++;
        }
    }
    return page;
}

UilPage loadUil(const std::string& path) {
    return parseUil(readFile(path));
}

std::unordered_map<std::string, std::string> parseMenus(std::span<const std::uint8_t> bytes) {
    return readTable<std::string>(bytes, [](ByteReader& reader) {
        const std::string file = readString(reader);
        // Eight bytes follow the file name in each entry; they must be passed over to reach the
        // next name.
        reader.skip(8);
        return file.substr(0, file.find('.'));
    });
}

std::unordered_map<std::string, std::uint32_t> parseUiColours(std::span<const std::uint8_t> bytes) {
    // The number is kept as read, its highest byte included.
    return readTable<std::uint32_t>(bytes, [](ByteReader& reader) { return reader.u32(); });
}

} // namespace vyr::formats
