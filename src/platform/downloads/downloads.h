// Downloads: newer releases, art packs, single files.
#pragma once

#include "platform/app/not_built.h"

#include <functional>
#include <string>

namespace vyr::platform {

using TextSink = std::function<void(const std::string&)>; // one line each

class AppUpdateChecker {
public:
    static AppUpdateChecker& instance() {
        static AppUpdateChecker checker;
        return checker;
    }
    int runBlocking(const TextSink&) { return notBuilt("--update-check"); }

    std::string cliUrl;
    std::string settingsUrl;
    bool autoCheckAllowed = false;
};

class ArtPackDownloader {
public:
    static ArtPackDownloader& instance() {
        static ArtPackDownloader downloader;
        return downloader;
    }
    int runBlocking(bool install, const TextSink&) {
        return notBuilt(install ? "--artpack-install" : "--artpack-check");
    }

    std::string cliManifestUrl;
    std::string settingsManifestUrl;
    bool autoCheckAllowed = false;
};

inline int httpGetToFile(const std::string& /*url*/, const std::string& /*file*/, const TextSink&) {
    return notBuilt("--http-get");
}

} // namespace vyr::platform
