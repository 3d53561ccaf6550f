// Processor time that the calling thread has used. On a busy machine it tells more than the clock.
#pragma once

#include <cstdint>
#include <ctime>

namespace vyr::render {

inline std::uint64_t threadTimeNs() {
    std::timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<std::uint64_t>(time.tv_sec) * 1'000'000'000 + static_cast<std::uint64_t>(time.tv_nsec);
}

} // namespace vyr::render
