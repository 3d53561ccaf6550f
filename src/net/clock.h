// The one clock of everything between players, in milliseconds. It also goes on while the machine sleeps:
// whoever wakes up has to see that the others went on without him.
#pragma once

#include <chrono>
#include <cstdint>
#include <ctime>

namespace vyr::net {

inline std::uint64_t clockMs() {
    using namespace std::chrono;
#ifdef CLOCK_BOOTTIME // Linux, whose steady clock stands still meanwhile
    std::timespec time{};
    if (clock_gettime(CLOCK_BOOTTIME, &time) == 0)
        return static_cast<std::uint64_t>(time.tv_sec) * 1000 +
               static_cast<std::uint64_t>(time.tv_nsec) / 1'000'000;
#endif
    return static_cast<std::uint64_t>(
        duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

} // namespace vyr::net
