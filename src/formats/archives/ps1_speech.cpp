/*
 * Turns the name of a spoken line into a sound clip from the disc image. speechSlotFor works out
 * bank and slot from the name alone; SpeechBanks::clip passes these to slotClip, which gets the
 * bank through bank() and decodes the slot's bytes. open has to succeed before clips can be had,
 * and it empties the cache that bank() fills. Slots beyond the end of a bank run on into the
 * common one.
 */
#include "formats/archives/ps1_speech.h"

#include "formats/archives/ps1_audio.h"
#include "formats/data/bytes.h"
#include "formats/data/disc_names.h"
#include "formats/data/names.h"

#include <algorithm>
#include <array>
#include <format>

namespace vyr::formats::ps1 {

// The bank tables give only offset and size, so every clip gets this one rate.
static constexpr std::uint32_t kRate = 6998; // samples a second

// --- Which line is where -----------------------------------------------------------------------------------

namespace {

// The position of a letter here is also the index of its bank in names::kPs1Speech.
constexpr std::string_view kInitials = names::kHouseInitials;

// The advisors say the same things in the same order, from the first slot on; an empty name is a gap.
constexpr int kFirstAdvice = 107;
// Position decides the slot: "GUARD" is 107, "MFAIL" at index 9 is 116 and "NROOM" at index 42 is
// 149. The gaps must stay, or all names after them move.
constexpr std::string_view kAdvice[]{
    "GUARD", "RUN",   "5MIN",  "4MIN",  "3MIN",  "2MIN",  "1MIN",  "",      "",      "MFAIL", "MWIN",
    "ABORT", "SILOS", "POWER", "MONEY", "CAPT",  "SELL",  "MEND",  "GANEW", "PREP",  "DHRDY", "LAUNC",
    "REINF", "DPLOY", "PLACE", "BUILD", "TRAIN", "HOLD",  "CANCL", "BDRDY", "NEWOP", "ATACK", "ULOST",
    "BLOST", "UNRDY", "SPORT", "UPGOP", "ORDER", "UPGRD", "PRMRY", "WSIGN", "WATTK", "NROOM"};

// What units answer: numbered lines in slots that follow each other.
struct Answers {
    std::string_view name;
    int count, firstSlot;
    std::string_view houses; // by initial
};
// SSEL and SCONF stand here twice with other houses, counts and slots, so a search must match the
// house as well as the name.
constexpr Answers kAnswers[]{{"ISEL", 3, 55, "VMI"},  {"ICONF", 3, 58, "VMI"}, {"VSEL", 3, 61, "VMI"},
                             {"VCONF", 3, 64, "VMI"}, {"SSEL", 3, 67, "I"},    {"SCONF", 3, 70, "I"},
                             {"ESEL", 3, 73, "VMI"},  {"ECONF", 3, 76, "VMI"}, {"FSEL", 4, 79, "V"},
                             {"FCONF", 4, 83, "V"},   {"SSEL", 2, 87, "G"},    {"SCONF", 2, 89, "G"}};

} // namespace

// Takes two forms: initial, "I", underscore and advice, or initial, underscore, answer and digit.
// "VI_MFAIL.AUD" gives slot 116, "V_FCONF4" gives 83 + 4 - 1 = 86.
std::optional<SpeechSlot> speechSlotFor(std::string_view speechName) {
    std::string name(speechName);
    // Upper case comes first, so that a lower-case ".aud" is cut off too.
    std::ranges::transform(name, name.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
    if (name.ends_with(".AUD")) name.resize(name.size() - 4);
    const std::size_t underscore = name.find('_');
    // An empty speaker is refused here because speaker[0] is read below.
    if (underscore == std::string::npos || underscore == 0) return std::nullopt;
    const std::string_view speaker = std::string_view(name).substr(0, underscore);
    const std::string_view line = std::string_view(name).substr(underscore + 1);
    // For an initial that is not in kInitials the next line falls back to index 0, which keeps the
    // array access in range.
    const std::size_t house = kInitials.find(speaker[0]);
    const std::string bank = names::kPs1Speech[house < kInitials.size() ? house : 0];

    if (speaker.size() == 2 && speaker[1] == 'I' && house < kInitials.size()) {
        // The first house's bank is the shortest: its last lines stand in the common one.
        if (line == "HATTK" || line == "ENEMY") {
            const int last = line == "ENEMY" ? 1 : 0;
            return house == 0 ? SpeechSlot{names::kPs1CommonSpeech, last} : SpeechSlot{bank, 150 + last};
        }
        const auto* found = std::ranges::find(kAdvice, line);
        // The empty line needs its own test, since it would match a gap in kAdvice.
        if (line.empty() || found == std::end(kAdvice)) return std::nullopt;
        return SpeechSlot{bank, kFirstAdvice + static_cast<int>(found - kAdvice)};
    }
    if (speaker.size() != 1 || line.empty()) return std::nullopt;
    // Only the last character counts as the number. Anything but a digit falls outside 1 to count
    // and is refused in the loop, as is 0.
    const int number = line.back() - '0';
    for (const Answers& answers : kAnswers)
        if (answers.houses.contains(speaker) && line.substr(0, line.size() - 1) == answers.name &&
            number >= 1 && number <= answers.count)
            return SpeechSlot{bank, answers.firstSlot + number - 1};
    return std::nullopt;
}

// --- The banks ---------------------------------------------------------------------------------------------

bool SpeechBanks::open(const std::string& imagePath) {
    const std::string first = names::kPs1Speech[0];
    // Banks kept from an earlier image would otherwise be served for the new one.
    banks_.clear();
    error.clear();
    ok = disc_.open(imagePath);
    if (!ok) {
        error = disc_.error;
        return false;
    }
    // Looks only for the first bank's table and first sound part; the banks themselves are read
    // later by bank().
    ok = disc_.mixEntry(first + ".dat") && disc_.mixEntry(first + "00.snd");
    if (!ok)
        error = std::format("no PS1 {} sound banks (DATA.MIX {}.dat) on {}", names::kGameFolder, first,
                            imagePath);
    return ok;
}

// The empty bank is stored before anything is read, so a bank that is missing or damaged stays
// empty and is not sought again until open clears the map.
const SpeechBanks::Bank& SpeechBanks::bank(const std::string& name) {
    const auto [place, isNew] = banks_.try_emplace(name);
    Bank& bank = place->second;
    if (!isNew || !ok) return bank;
    const auto table = disc_.readMixFile(name + ".dat");
    if (table.size() < 4) return bank;
    // The parts are joined in the order of their numbers, because the table's offsets run through
    // all of them as one block. The first missing or empty part ends the bank.
    for (int i = 0; i < 100; i++) {
        const auto part = disc_.readMixFile(std::format("{}{:02}.snd", name, i));
        if (part.empty()) break;
        bank.data.insert(bank.data.end(), part.begin(), part.end());
    }
    ByteReader reader(table);
    // The table's own count may be too large; the check of the remaining bytes ends the loop at
    // the last whole pair.
    for (std::uint32_t left = reader.u32(); left > 0 && reader.remaining() >= 8; left--) {
        // Read in a statement of its own, as the order in which function arguments are evaluated
        // is not fixed.
        const std::uint32_t offset = reader.u32();
        bank.slots.emplace_back(offset, reader.u32());
    }
    return bank;
}

std::size_t SpeechBanks::slotCount(const std::string& name) {
    return bank(name).slots.size();
}

std::optional<AudClip> SpeechBanks::slotClip(const std::string& name, std::size_t slot) {
    const Bank& from = bank(name);
    if (slot >= from.slots.size()) {
        // The common bank has no successor, which ends the recursion. An empty bank stops here
        // too, or its slot 0 would play the common bank's first line.
        if (name == names::kPs1CommonSpeech || from.slots.empty()) return std::nullopt;
        // With 150 slots in the bank, slot 151 becomes slot 1 of the common bank.
        return slotClip(names::kPs1CommonSpeech, slot - from.slots.size());
    }
    const auto [offset, size] = from.slots[slot];
    // The offset is tested first, so that the subtraction cannot wrap below zero.
    if (size == 0 || offset > from.data.size() || size > from.data.size() - offset) return std::nullopt;
    AudClip clip{
        .rate = kRate, .channels = 1, .samples = decodeSpuAdpcm(std::span(from.data).subspan(offset, size))};
    while (!clip.samples.empty() && clip.samples.back() == 0) clip.samples.pop_back();
    // Zeros at the end were dropped, so a slot of pure silence counts as having no line.
    if (clip.samples.empty()) return std::nullopt;
    return clip;
}

std::optional<AudClip> SpeechBanks::clip(std::string_view speechName) {
    const auto place = speechSlotFor(speechName);
    return place ? slotClip(place->bank, static_cast<std::size_t>(place->slot)) : std::nullopt;
}

} // namespace vyr::formats::ps1
