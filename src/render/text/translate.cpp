#include "render/text/translate.h"

#include "render/text/text.h"

#include <array>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <span>
#include <unordered_map>
#include <vector>

namespace vyr::render {

// Tables of the program's own words, one row a line, columns parted by tabs, under a line of headings.
// ui_texts.tsv: English, French, German, Spanish, Russian; "-" in all of them for names that stay.
static constexpr unsigned char kUiTexts[] = {
#embed "ui_texts.tsv"
};
// option_help.tsv: label, option clip, then the help in the same five languages.
static constexpr unsigned char kOptionHelp[] = {
#embed "option_help.tsv"
};
static constexpr unsigned char kRegular[] = {
#embed "DejaVuSans.ttf"
};
static constexpr unsigned char kBold[] = {
#embed "DejaVuSans-Bold.ttf"
};

static int gLanguage = 0;

void setUiLanguage(std::string_view code) {
    if (code == "fr")
        gLanguage = 1;
    else if (code == "de")
        gLanguage = 2;
    else if (code == "es")
        gLanguage = 3;
    else
        gLanguage = code.starts_with("ru") ? 4 : 0;
}

int uiLanguage() {
    return gLanguage;
}

EnglishTexts::EnglishTexts(bool on) : before_(gLanguage) {
    if (on) gLanguage = 0;
}
EnglishTexts::~EnglishTexts() {
    gLanguage = before_;
}

namespace {
// Keeps a table's text with every tab and line end turned into a zero byte, so that its cells can be handed
// out.
template<std::size_t Columns> struct Table {
    using Row = std::array<const char*, Columns>;
    std::string text;
    std::vector<Row> rows;

    explicit Table(std::span<const unsigned char> source) : text(source.begin(), source.end()) {
        std::size_t at = text.find('\n') + 1;
        while (at < text.size()) {
            Row& row = rows.emplace_back();
            for (const char*& cell : row) {
                cell = text.data() + at;
                at = text.find_first_of("\t\n", at);
                text[at++] = '\0';
            }
        }
    }
};
} // namespace

const char* tr(const char* text) {
    if (!text || gLanguage == 0) return text;
    static const Table<5> kTable(kUiTexts);
    static const auto kRows = [] {
        std::unordered_map<std::string_view, const Table<5>::Row*> rows;
        for (const auto& row : kTable.rows) rows.emplace(row[0], &row);
        return rows;
    }();
    const auto found = kRows.find(text);
    if (found == kRows.end()) return text;
    const char* translated = (*found->second)[static_cast<std::size_t>(gLanguage)];
    return *translated == '\0' || std::strcmp(translated, "-") == 0 ? text : translated;
}

const char* trOf(std::string_view what, const char* word) {
    const std::string key = std::string(what).append(": ").append(word);
    const char* translated = tr(key.c_str());
    return translated == key.c_str() ? tr(word) : translated;
}

std::string trf(const char* format, ...) {
    char buffer[1024];
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(buffer, sizeof buffer, tr(format), arguments);
    va_end(arguments);
    std::string result(buffer);
    // A character that was cut in two would make the whole text count as something other than UTF-8.
    if (length >= static_cast<int>(sizeof buffer) && !isUtf8(result)) {
        std::size_t end = result.size();
        while (end > 0 && (result[end - 1] & 0xc0) == 0x80) --end;
        if (end > 0 && isUtf8(std::string_view(result).substr(0, end - 1))) result.resize(end - 1);
    }
    return result;
}

// "Game speed (%d ticks/s)" and "Game speed (20 ticks/s)" are one row, "Game speed".
static std::string_view withoutValue(std::string_view label) {
    return label.substr(0, label.rfind(" ("));
}

const OptionHelp* optionHelp(std::string_view label) {
    static const Table<7> kTable(kOptionHelp);
    static std::unordered_map<std::string, OptionHelp> rows;
    static int builtFor = -1;
    if (builtFor != gLanguage) {
        builtFor = gLanguage;
        rows.clear();
        for (const auto& row : kTable.rows) {
            const char* text = row[static_cast<std::size_t>(2 + gLanguage)];
            const OptionHelp help{*text ? text : row[2], row[1]};
            for (const std::string_view name : {row[0], tr(row[0])})
                rows.emplace(name.contains('%') ? withoutValue(name) : name, help);
        }
    }

    auto found = rows.find(std::string(label));
    if (found == rows.end()) {
        const std::string_view name = withoutValue(label);
        const std::string_view value = label.substr(name.size());
        if (value.size() > 2 && std::string_view("%0123456789").contains(value[2]))
            found = rows.find(std::string(name));
    }
    return found == rows.end() ? nullptr : &found->second;
}

const unsigned char* embeddedFont(std::string_view name, std::size_t& size) {
    if (name == "play_regular") {
        size = sizeof kRegular;
        return kRegular;
    }
    if (name == "play_bold") {
        size = sizeof kBold;
        return kBold;
    }
    size = 0;
    return nullptr;
}

} // namespace vyr::render
