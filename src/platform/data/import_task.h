// One import on a thread of its own, for a page that shows how it gets on.
#pragma once

#include "platform/data/game_import.h"

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <thread>

namespace vyr::platform {

class InstallerImportTask {
public:
    // A "content://" address, as some systems' file pickers give it, is copied to a file first.
    InstallerImportTask(std::string source, std::string currentDataDir, std::string importRoot, bool forceCd);
    ~InstallerImportTask(); // cancels, and waits until the import has cleaned up
    InstallerImportTask(const InstallerImportTask&) = delete;
    InstallerImportTask& operator=(const InstallerImportTask&) = delete;

    std::string currentFile() const;

    std::string source;
    bool isCd;
    std::atomic<bool> cancel = false; // set to ask for an end
    std::atomic<bool> done = false;   // `result` may be read from now on
    std::atomic<float> progress = 0;  // 0 to 1
    std::atomic<std::uint64_t> filesDone = 0;
    std::atomic<std::uint64_t> filesTotal = 0;
    ImportResult result;

private:
    void run(const std::string& uri, const std::string& currentDataDir, const std::string& importRoot);
    void copyFrom(const std::string& uri);
    void setCurrentFile(const std::string& name);

    mutable std::mutex mutex_; // guards the name
    std::string currentFile_;
    std::thread worker_; // last: it uses the rest
};

} // namespace vyr::platform
