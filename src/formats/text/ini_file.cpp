/*
 * Reads INI text into sections of key and value pairs and answers look-ups in them. parseIni goes
 * through the text once, carrying a current section, and lower-cases section names, which
 * iniSection relies on for its map look-up. Keys keep their case and are compared without it at
 * each iniGet.
 */
#include "formats/text/ini_file.h"

#include "formats/text/languages.h"
#include "formats/text/text_tools.h"

#include <algorithm>

namespace vyr::formats {

IniFile parseIni(std::string_view text) {
    // A byte order mark left in place would hide the "[" of a header on the first line.
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    while (text.starts_with(mark)) text.remove_prefix(mark.size());

    IniFile ini;
    std::string sectionName;
    IniPairs* section = nullptr; // made when something belongs to it
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = trim(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));

        if (line.empty() || line.front() == '#' || line.front() == ';') continue;
        // A lone "[" fails the second test, so the line has at least two characters here and
        // size() - 2 cannot wrap.
        if (line.front() == '[' && line.back() == ']') {
            sectionName = lowerCase(trim(line.substr(1, line.size() - 2)));
            // A header makes its section even if nothing follows, and a repeated header goes on
            // filling the first one. The pointer stays good because a map does not move its
            // elements.
            section = &ini[sectionName];
        } else if (const std::size_t equals = line.find('='); equals != line.npos) {
            // Pairs before the first header go under the empty name.
            if (!section) section = &ini[sectionName];
            // The first "=" parts the line, so "a=b=c" gives the value "b=c".
            section->emplace_back(trim(line.substr(0, equals)), trim(line.substr(equals + 1)));
        }
    }
    return ini;
}

IniFile readIni(const std::string& path) {
    return parseIni(readText(path).value_or(""));
}

const IniPairs* iniSection(const IniFile& ini, std::string_view section) {
    const auto found = ini.find(lowerCase(section));
    return found == ini.end() ? nullptr : &found->second;
}

// A key with an empty value counts as found and does not give way to the fallback.
std::string iniGet(const IniFile& ini, std::string_view section, std::string_view key,
                   std::string_view fallback) {
    if (const IniPairs* pairs = iniSection(ini, section))
        for (const auto& [name, value] : *pairs)
            if (sameNoCase(name, key)) return value;
    return std::string(fallback);
}

IniFile ini8(const IniFile& ini) {
    std::string all;
    for (const auto& [name, pairs] : ini)
        for (const auto& [key, value] : pairs) all += value + ' ';
    // Section names and keys take no part in the guess and are not converted.
    const std::int32_t codepage = lang::detectCodepage(all);

    IniFile result = ini;
    for (auto& [name, pairs] : result)
        for (auto& [key, value] : pairs) value = lang::sourceToUtf8(value, codepage);
    return result;
}

} // namespace vyr::formats
