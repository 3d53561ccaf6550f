/*
 * Builds changed copies of a string table: a translation merged in, an overlay laid over it, or
 * single texts replaced from a user-editable tab-separated file. Existing entries keep their
 * positions, so an index into the old table still names the same entry in the result, and unknown
 * keys go to the end. A new text takes an old one's place only when sameConversions accepts the
 * pair. Where a key may stand several times, placesOf lists its positions and the order among them
 * decides which text belongs where.
 */
#include "formats/data/string_table.h"
#include "formats/text/text_tools.h"
#include "formats/text/translations.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace vyr::formats::lang {

namespace {

using Places = std::unordered_map<std::string, std::vector<std::size_t>>;

// Where each key stands, in table order.
Places placesOf(const StringTable& table) {
    Places places;
    for (std::size_t i = 0; i < table.entries.size(); i++) places[table.entries[i].first].push_back(i);
    return places;
}

// The size before the append is the position the new entry will get, so both indexes must be
// filled before entries grows.
void appendKey(StringTable& table, const std::string& key, const std::string& text) {
    table.index.emplace(key, table.entries.size());
    table.lowerIndex.emplace(lowerCase(key), table.entries.size());
    table.entries.emplace_back(key, text);
}

// An empty or mismatched new text leaves the old one standing, so an untranslated line still shows
// something and a printf call still gets the arguments it expects.
void replaceText(std::string& text, const std::string& newText) {
    if (!newText.empty() && sameConversions(text, newText)) text = newText;
}

// "Key#2" names the second entry with that key. False for "#0", which names none.
bool splitOccurrence(std::string& key, std::int32_t& occurrence) {
    // The search starts at the last character but one, so a '#' that ends the key is no mark and
    // "Key#" stays whole. Keys shorter than two characters start at 0, since the subtraction would
    // wrap around.
    const std::size_t mark = key.rfind('#', key.size() < 2 ? 0 : key.size() - 2);
    if (mark == key.npos || mark + 1 >= key.size()) return true;
    const std::string_view digits = std::string_view(key).substr(mark + 1);
    // What follows the mark must be one to five digits, otherwise the '#' belongs to the key:
    // "A#B" is looked up as "A#B" and applies to all its entries.
    if (digits.size() > 5 || !std::ranges::all_of(digits, isDigit)) return true;
    occurrence = leadingInt(digits);
    key.resize(mark);
    return occurrence > 0;
}

} // namespace

std::string ruTextCode(RuText text) {
    return text == RuText::Translation ? "pavrel" : text == RuText::Own ? "corvane" : "fixes";
}

// Accepts what ruTextCode writes, in any case, and "own" as a second spelling. Unknown codes give
// no value, so the caller chooses the default.
std::optional<RuText> ruTextFromCode(std::string_view code) {
    if (sameNoCase(code, "pavrel")) return RuText::Translation;
    if (sameNoCase(code, "fixes")) return RuText::Fixes;
    if (sameNoCase(code, "corvane") || sameNoCase(code, "own")) return RuText::Own;
    return {};
}

// Each line is a key, a tab and the text; tabs after the first belong to the text. Lines that
// start with '#', have no tab or have an empty key are skipped without an error.
OwnText parseOwnText(std::string_view bytes) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    if (bytes.starts_with(mark)) bytes.remove_prefix(mark.size());
    OwnText own;
    while (!bytes.empty()) {
        // The last line may lack a line break: find then gives npos, which is cut to the rest of
        // the bytes, and the removal below is limited the same way.
        const std::size_t end = std::min(bytes.find('\n'), bytes.size());
        std::string_view line = bytes.substr(0, end);
        bytes.remove_prefix(std::min(end + 1, bytes.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);

        const std::size_t tab = line.find('\t');
        if (line.starts_with('#') || tab == line.npos || tab == 0) continue;
        OwnText::Entry entry{std::string(line.substr(0, tab)), 0, std::string(line.substr(tab + 1))};
        if (splitOccurrence(entry.key, entry.occurrence)) own.entries.push_back(std::move(entry));
    }
    return own;
}

// Entries apply in file order, so the later of two for the same place wins. Unlike in replaceText,
// an empty text counts, and blanks an old text that has no conversions.
StringTable applyOwnText(const StringTable& table, const OwnText& own, std::int32_t codepage) {
    StringTable result = table;
    const Places places = placesOf(table);
    for (const OwnText::Entry& entry : own.entries) {
        const auto found = places.find(entry.key);
        if (found == places.end()) continue;
        const std::string text = toCodepage(entry.text, codepage);
        for (std::size_t i = 0; i < found->second.size(); i++) {
            std::string& old = result.entries[found->second[i]].second;
            // Occurrence 0 means every entry with the key; others count from 1. With a key at
            // positions 4, 9 and 12, "Key#2" changes only position 9.
            const bool meant = entry.occurrence == 0 || i + 1 == static_cast<std::size_t>(entry.occurrence);
            if (meant && sameConversions(old, text)) old = text;
        }
    }
    return result;
}

StringTable mergeTranslation(const StringTable& base, const StringTable& reference,
                             const StringTable& translation) {
    StringTable result = base;
    const Places translated = placesOf(translation);
    for (const auto& [key, places] : placesOf(base)) {
        // These two keep the values of the base table when it has them.
        if (key == "VersionNumber" || key == "Language") continue;
        const auto found = translated.find(key);
        if (found == translated.end()) continue;
        // Texts that share a key are told apart by their order alone.
        if (places.size() > 1 && places.size() != found->second.size()) continue;

        const auto original = reference.index.find(key);
        for (std::size_t i = 0; i < places.size(); i++) {
            std::string& text = result.entries[places[i]].second;
            const std::string& newText = translation.entries[found->second[i]].second;
            // A base text that differs from the reference was changed on purpose and is kept. The
            // index gives one reference entry per key, so for a repeated key the other texts would
            // look edited; passing the same table as base and reference switches the test off.
            const bool edited = &reference != &base && original != reference.index.end() &&
                                reference.entries[original->second].second != text;
            if (!edited) replaceText(text, newText);
        }
    }
    // appendKey updates the index as the loop runs, so of several new entries with one key only
    // the first is added.
    for (const auto& [key, text] : translation.entries)
        if (!result.index.contains(key)) appendKey(result, key, text);
    return result;
}

// The overlay is looked up by key alone, so all entries that share a key get the same overlay
// text. Empty overlay texts neither replace nor add anything.
StringTable applyOverlay(const StringTable& table, const StringTable& overlay) {
    StringTable result = table;
    for (auto& [key, text] : result.entries) {
        const auto found = overlay.index.find(key);
        if (found != overlay.index.end()) replaceText(text, overlay.entries[found->second].second);
    }
    for (const auto& [key, text] : overlay.entries)
        if (!text.empty() && !result.index.contains(key)) appendKey(result, key, text);
    return result;
}

void recodeValues(StringTable& table, std::int32_t from, std::int32_t to) {
    if (from == to) return;
    for (auto& [key, text] : table.entries) text = recode(text, from, to);
}

// One guess is made over all texts together, because a single short text offers few bytes to judge
// by.
std::int32_t detectCodepage(const StringTable& table) {
    std::string all;
    for (const auto& [key, text] : table.entries) all += text + ' ';
    return detectCodepage(all);
}

} // namespace vyr::formats::lang
