// libcurl, opened when something is first fetched, so that the program builds and starts without it. The
// declarations are the few that http.cpp needs; their numbers are part of the library's binary interface.
#pragma once

#include <cstddef>
#include <span>

namespace vyr::platform::http {

enum CurlOption : int {
    kUrl = 10002,
    kRange = 10007,
    kErrorBuffer = 10010,
    kUserAgent = 10018,
    kWriteData = 10001,
    kWriteFunction = 20011,
    kLowSpeedLimit = 19,
    kLowSpeedTime = 20,
    kTimeout = 13,
    kConnectTimeout = 78,
    kNoSignal = 99,
    kProtocols = 181,
    kProtocolsText = 10318,
};
enum CurlInfo : int {
    kResponseCode = 0x200002,
    kRedirectUrl = 0x10001f,
    kContentLength = 0x60000f,
};
inline constexpr long kProtocolHttp = 1, kProtocolHttps = 2;
inline constexpr std::size_t kErrorSize = 256;

struct CurlMessage {
    int kind;
    void* easy;
    union {
        void* other;
        int result;
    } data;
};

// Needs no end: a transfer may outlive other objects when the program ends.
struct CurlLibrary {
    // Tries the names in this order. Never closed again.
    explicit CurlLibrary(std::span<const char* const> names);

    static const CurlLibrary& get(); // that of the system

    const char* error = nullptr; // null: everything below can be called

    int (*globalInit)(long) = nullptr;
    void* (*easyInit)() = nullptr;
    int (*easySetopt)(void*, int, ...) = nullptr;
    int (*easyGetinfo)(void*, int, ...) = nullptr;
    void (*easyCleanup)(void*) = nullptr;
    const char* (*easyStrerror)(int) = nullptr;
    void* (*multiInit)() = nullptr;
    int (*multiAdd)(void*, void*) = nullptr;
    int (*multiRemove)(void*, void*) = nullptr;
    int (*multiPerform)(void*, int*) = nullptr;
    int (*multiPoll)(void*, void*, unsigned, int, int*) = nullptr;
    CurlMessage* (*multiInfoRead)(void*, int*) = nullptr;
    int (*multiCleanup)(void*) = nullptr;
};

} // namespace vyr::platform::http
