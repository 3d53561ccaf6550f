// A forgiving reader of INI texts: malformed lines are passed over and nothing here fails. Bytes stay as
// they are; only ini8 converts them.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::formats {

using IniPairs = std::vector<std::pair<std::string, std::string>>; // in file order; keys as written
using IniFile = std::map<std::string, IniPairs>;                   // by lower-cased section name

IniFile parseIni(std::string_view text);
IniFile readIni(const std::string& path); // empty when the file cannot be read

// Names are compared without regard to case; the first match counts.
const IniPairs* iniSection(const IniFile& ini, std::string_view section);
std::string iniGet(const IniFile& ini, std::string_view section, std::string_view key,
                   std::string_view fallback = {});

// Every value as UTF-8; the encoding is guessed from all values together.
IniFile ini8(const IniFile& ini);

} // namespace vyr::formats
