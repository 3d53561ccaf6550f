// The memory allocator reads its settings only when a process starts. Where it has one for us, the program
// sets it and starts itself anew, once.
#pragma once

#include "switches/switches.h"

#include <climits>
#include <cstdlib>

#include <unistd.h>

namespace vyr::platform {

inline void relaunchWithAllocatorSetting(char** argv) {
    if (switchValue("MallocLargeCache") || switchValue("VYR_MALLOC_CACHE")) return;
    char path[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path - 1);
    if (length <= 0) return;
    path[length] = '\0';
    setenv("MallocLargeCache", "0", 1);
    execv(path, argv); // returns only when it failed; then this process goes on
}

} // namespace vyr::platform
