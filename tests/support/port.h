// Tests run side by side: each process has a port of its own.
#pragma once

#include <cstdint>

#include <unistd.h>

namespace vyr::test {

inline std::uint16_t ownPort() {
    return static_cast<std::uint16_t>(20'000 + getpid() % 12'000);
}

} // namespace vyr::test
