/*
 * Opens libcurl at run time and fills a table of function pointers from it, so that a system
 * without the library gets an error text instead of a program that won't start. Callers must look
 * at error before they use a pointer.
 */
#include "platform/downloads/curl_library.h"

#include <array>

#include <dlfcn.h>

namespace vyr::platform::http {

CurlLibrary::CurlLibrary(std::span<const char* const> names) {
    void* library = nullptr;
    // The first name that opens wins; the rest are skipped.
    for (const char* name : names)
        if (!library) library = dlopen(name, RTLD_NOW | RTLD_LOCAL);
    if (!library) {
        error = "libcurl not found (install libcurl4 / libcurl)";
        return;
    }
    bool complete = true;
    const auto find = [&](auto& function, const char* name) {
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
        // One missing function spoils the whole table.
        complete = complete && function;
    };
    find(globalInit, "curl_global_init");
    find(easyInit, "curl_easy_init");
    find(easySetopt, "curl_easy_setopt");
    find(easyGetinfo, "curl_easy_getinfo");
    find(easyCleanup, "curl_easy_cleanup");
    find(easyStrerror, "curl_easy_strerror");
    find(multiInit, "curl_multi_init");
    find(multiAdd, "curl_multi_add_handle");
    find(multiRemove, "curl_multi_remove_handle");
    find(multiPerform, "curl_multi_perform");
    find(multiPoll, "curl_multi_poll");
    find(multiInfoRead, "curl_multi_info_read");
    find(multiCleanup, "curl_multi_cleanup");
    constexpr long kEverything = 3;
    // globalInit is called only when everything was found, since its pointer might be null.
    if (!complete || globalInit(kEverything) != 0) error = "libcurl is missing functions";
}

const CurlLibrary& CurlLibrary::get() {
    static constexpr std::array kNames{"libcurl.so.4", "libcurl-gnutls.so.4", "libcurl.so"};
    // Made on the first call and kept, failure included: a libcurl installed later is found only
    // after a restart.
    static const CurlLibrary library(kNames);
    return library;
}

} // namespace vyr::platform::http
