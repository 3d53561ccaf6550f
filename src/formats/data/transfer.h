// Files that a host hands to players who lack them: which may be sent, and where they go. A receiver keeps
// them in a folder of their own, laid out like an installation.
#pragma once

#include "formats/data/content.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::formats {

inline constexpr std::size_t kMostTransferFiles = 4096;
inline constexpr std::uint64_t kLargestTransferFile = 32 << 20, kLargestTransfer = 50 << 20; // bytes

struct TransferEntry {
    std::string name{}; // as in the content's manifest
    std::string path{}; // below the folder of received files; empty: every player must have the file
    std::uint64_t size = 0;
    std::uint64_t hash = 0;
    bool notSent = true;
    std::string dataPath{}; // of an identical file in the host's data folder, from which the joiner copies it
    std::string source{};   // the host's own file; never sent
};

struct TransferManifest {
    std::uint64_t contentKey = 0;
    std::vector<TransferEntry> entries{};
    std::string error{};        // why nothing can be offered
    bool nothingToSend = false; // because every player has it all

    std::uint64_t sendBytes() const;
};

// The path as it came if a received file may go there, else nothing.
std::string sanitizeTransferPath(const std::string& path);
// What the host offers for its choice of game.
TransferManifest transferManifestOf(const ContentManifest& content, const std::string& dataDir,
                                    std::uint64_t contentKey);
// Whether the file has this size and content; its bytes go to `bytes`.
bool fileMatches(const std::string& path, std::uint64_t size, std::uint64_t hash,
                 std::vector<std::uint8_t>* bytes = nullptr);
std::string transferDataFile(const std::string& dataDir, const std::string& path);

// False, and nothing comes out, when the result would not be smaller.
bool deflateZlib(std::span<const std::uint8_t> bytes, std::vector<std::uint8_t>& out);
// False unless exactly `size` bytes come out.
bool inflateZlib(std::span<const std::uint8_t> packed, std::size_t size, std::vector<std::uint8_t>& out);

} // namespace vyr::formats
