// Files that a host sends: which of them this player needs, and where they are kept until all are there.
#pragma once

#include "formats/data/transfer.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::platform {

struct TransferPlan {
    std::vector<bool> want; // of the offered entries: those to ask for
    std::string error{};    // why the offer is of no use
    bool missingGameData = false;
};

// What the player already has goes to the staging folder at once.
TransferPlan planTransfer(const formats::TransferManifest& offered, const formats::ContentManifest& own,
                          const std::string& dataDir, const std::string& stage);
bool storeTransferFile(const formats::TransferManifest& manifest, std::size_t index,
                       std::span<const std::uint8_t> bytes, const std::string& stage, std::string& error);

} // namespace vyr::platform
