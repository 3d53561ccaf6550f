/*
 * Gathers the game's texts into one ordered list of keys and texts, in which a text's position is
 * its number. makeTexts adds the fixed table first, then texts from the pages, the roster, the
 * battlefields and the campaign. gameTexts keeps the result for the whole run, and textNumber
 * searches it. uibFile writes whatever list it is handed, in the given order, so the numbers hold
 * in the file only if it gets the same list.
 */
#include "sampledata/texts.h"

#include "sampledata/battlefields.h"
#include "sampledata/campaign.h"
#include "sampledata/pages.h"
#include "sampledata/roster.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

namespace sampledata {

namespace {

// These entries come first, so they have the lowest numbers and take precedence over texts made
// later under the same key.
constexpr std::pair<std::string_view, std::string_view> kTexts[] = {
    {"ReachedUnitLimit", "You may not build any more units or buildings at this time."},
    {"Ready", "Ready"},
    {"Hold", "Hold"},
    {"Unrevealed", "Unexplored ground"},
    {"NeutralUnit", "Neutral unit"},
    {"EnemyUnit", "Enemy unit"},
    {"NeutralStructure", "Neutral building"},
    {"EnemyStructure", "Enemy building"},
    {"Repair", "Repair a building"},
    {"SellBuilding", "Sell a building"},
    {"MapToggle", "Show the map"},
    {"Guard", "Guard"},
    {"Retreat", "Retreat"},
    {"Power", "Power"},
    {"VersionNumber", "Sample 1.0"},
    {"NoText", ""},
    {"WormsOff", "Worms"},
    {"WormsLow", "Few worms"},
    {"WormsMedium", "Some worms"},
    {"WormsHigh", "Many worms"},
    {"CratesOn", "Crates"},
    {"CratesOff", "Crates"},
    {"GameSettings", "Gameplay"},
    {"Velantis", "Velantis"},
    {"Morvaskar", "Morvaskar"},
    {"Ilvar", "Ilvar"},
    {"SS_HighScore", "The best"},
    {"SS_Name", "Name"},
    {"SS_Rating", "Rank"},
    {"SS_House", "House"},
    {"SS_Mission", "Mission"},
    {"SS_Score", "Score"},
    {"Rank1", "Sand Flea"},
    {"Rank2", "Water Carrier"},
    {"Rank3", "Scout"},
    {"Rank4", "Sergeant"},
    {"Rank5", "Lieutenant"},
    {"Rank6", "Captain"},
    {"Rank7", "Major"},
    {"Rank8", "Colonel"},
    {"Rank9", "General"},
    {"Rank10", "Marshal"},
    {"Rank11", "Governor"},
    {"Rank12", "Ruler of the Desert"},
    {"TitlePracticeScore", "Skirmish score"},
    {"PlayerNames", "Players"},
    {"UI_Computer", "Computer"},
    {"Computer", "Computer"},
    {"Player", "Player"},
    {"Casualties", "Casualties"},
    {"Buildings", "Buildings"},
    {"Spice", "Resources"},
    {"Inflicted", "Inflicted"},
    {"Received", "Received"},
    {"Destroyed", "Razed"},
    {"Lost", "Lost"},
    {"Harvested", "Mined"},
    {"mve_fast", "t_titl_e"},
    {"CreditsStart", "The sample game"},
    {"Credits1", ""},
    {"Credits2", "Rules and battlefields"},
    {"Credits3", "written by code"},
    {"Credits4", ""},
    {"Credits5", "Pictures"},
    {"Credits6", "drawn by code"},
    {"Credits7", ""},
    {"Credits8", "Sounds and music"},
    {"Credits9", "played by code"},
    {"Credits10", ""},
    {"CreditsEnd", "Thank you for playing"},
    {"RaidsEvery2", "Enemy raiders land every two minutes."},
    {"RaidsEvery3", "Enemy raiders land every three minutes."},
    {"RaidsEvery4", "Enemy raiders land every four minutes."},
    {"RaidsEvery5", "Enemy raiders land every five minutes."},
    {"RaidersLand", "Enemy raiders are landing in the desert."},
    {"LIGHT_INF", "Light Infantry"}, // the others are spoken as they are written
    {"MCV", "MCV"},
    // The oldest menus mark a place for a name with these bytes.
    {"OddBytes", "Line one\x0D\xAC line two"},
};

// HEAVY_FACTORY becomes Heavy Factory.
std::string spoken(std::string_view key) {
    // Only lowers letters: the first of each word stays as it is written, so the key has to be in
    // capitals to begin with.
    std::string text;
    bool start = true;
    for (const char letter : key) {
        const char shown = letter == '_' ? ' ' : letter;
        // tolower is undefined for negative values, which a plain char can hold; hence the cast.
        text += start ? shown : static_cast<char>(std::tolower(static_cast<unsigned char>(shown)));
        start = shown == ' ';
    }
    return text;
}

Texts makeTexts() {
    Texts texts;
    // Keeps the first text for a key. Units and buildings that share a group get one entry, and
    // LIGHT_INF keeps its wording from the table instead of the spoken form, Light Inf.
    const auto add = [&](std::string key, std::string text) {
        if (std::ranges::find(texts, key, &Texts::value_type::first) == texts.end())
            texts.emplace_back(std::move(key), std::move(text));
    };
    for (const auto& [key, text] : kTexts) add(std::string(key), std::string(text));
    for (const auto& [key, text] : pageTexts()) add(key, text);
    for (const UnitRow& row : unitRows()) add(std::string(row.group), spoken(row.group));
    for (const BuildingRow& row : buildingRows()) add(std::string(row.group), spoken(row.group));
    for (const BattlefieldRow& row : battlefieldRows())
        add(std::string("map_").append(row.name), titleOf(row));
    for (int house = 0; house < 3; ++house) {
        for (int step = 1; step <= kCampaignSteps; ++step) {
            // The letter is picked by the house's number, so the string must keep the houses'
            // order. House 0 and step 1 give VM1, and with it the keys VM1Text1, VM1Text2 and
            // VM1Hint.
            const std::string mission = std::string(1, "VMI"[house]) + "M" + std::to_string(step);
            add(mission + "Text1", "Mission " + std::to_string(step));
            add(mission + "Text2", briefingOf(house, step));
            add(mission + "Hint", hintOf(house, step));
        }
    }
    return texts;
}

} // namespace

// Built on the first call. Nothing that makeTexts calls may ask for gameTexts or textNumber,
// because the list would still be under construction.
const Texts& gameTexts() {
    static const Texts texts = makeTexts();
    return texts;
}

// An unknown key throws instead of giving -1, so a misspelt key stops the run and no wrong number
// gets into the data.
int textNumber(std::string_view key) {
    const auto found = std::ranges::find(gameTexts(), key, &Texts::value_type::first);
    if (found == gameTexts().end()) throw std::runtime_error("no text " + std::string(key));
    return static_cast<int>(found - gameTexts().begin());
}

// Writes the number of entries, then for each the key and the text, both preceded by their length.
// The entry Hold becomes 4, Hold, 4, Hold.
std::vector<std::uint8_t> uibFile(std::span<const std::pair<std::string, std::string>> texts) {
    ByteWriter out;
    out.u32(static_cast<std::uint32_t>(texts.size()));
    for (const auto& [key, text] : texts) {
        for (const std::string& part : {key, text}) {
            // The length counts bytes, not characters, and has 16 bits, so a key or text must stay
            // below 65536 bytes. An empty text is written with length 0 and still takes its
            // number.
            out.u16(static_cast<unsigned>(part.size()));
            out.text(part);
        }
    }
    return std::move(out.bytes);
}

} // namespace sampledata
