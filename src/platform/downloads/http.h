// Fetching one file over HTTPS: blocks its thread and hands the body on piece by piece. Plain HTTP is for
// this computer alone, and redirects lead to HTTPS only. Any number of threads may fetch at once.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

namespace vyr::platform::http {

struct Request {
    std::string url;
    std::int64_t resumeFrom = 0; // above 0: only what follows this byte
    int connectTimeoutSeconds = 20;
    int stallSeconds = 60; // without progress
};

// Either may be empty; false stops the transfer. They run on the fetching thread.
struct Callbacks {
    // Once, before any data, when the answer is a good one. `partial`: it begins where the request asked.
    // `length` is that of the body to come, -1 when unknown.
    std::function<bool(int status, bool partial, std::int64_t length)> onResponse;
    std::function<bool(std::span<const std::uint8_t>)> onData;
};

struct Result {
    bool ok = false;
    bool cancelled = false;
    int status = 0; // 0: no answer
    bool partial = false;
    std::int64_t contentLength = -1;
    std::string error{}; // empty when ok
};

// A set cancel flag ends the call within about a tenth of a second.
Result get(const Request& request, const Callbacks& callbacks, const std::atomic<bool>& cancel);
// A small text, of `cap` bytes at most. The text is whole only when the result is ok.
Result getText(const std::string& url, std::string& text, std::size_t cap, const std::atomic<bool>& cancel);

bool urlAllowed(const std::string& url);
std::string userAgent();
const char* backendName();
// Whether anything can be fetched here, and why not.
bool available(std::string* reason = nullptr);

} // namespace vyr::platform::http
