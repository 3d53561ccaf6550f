// Notices when the browser has finished downloading the community edition's installer.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace vyr::platform {

std::string downloadsDir(); // empty: none, or switched off
bool isFenwrightEditionInstallerName(std::string_view name);

class FenwrightDownloadWatch {
public:
    // The newest finished installer, or an empty text. Looks every two seconds at most.
    const std::string& poll(std::uint64_t nowMs);

    std::string folder; // last looked in

private:
    bool scanned_ = false;
    std::uint64_t lastScanMs_ = 0;
    std::string found_;
    std::map<std::string, std::uint64_t> sizes_; // of the last scan: what still grows is not finished
};

} // namespace vyr::platform
