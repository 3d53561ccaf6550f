/*
 * Fetches a URL by blocking GETs through libcurl and follows redirects itself, checking each new
 * address before asking it. get() checks the first address and the library, then gives each hop a
 * fresh Transfer, whose run() returns either the next address or an empty string with the Result
 * filled in. Meanwhile libcurl hands body bytes to take(), which puts the answer to onResponse
 * before the first good bytes go to onData. getText() sits on top and collects a body under a size
 * cap. Callbacks and cancel flag are held by reference and must outlive the call.
 */
#include "platform/downloads/http.h"

#include "formats/text/text_tools.h"
#include "platform/downloads/curl_library.h"
#include "platform/downloads/version.h"

#include <algorithm>
#include <array>
#include <format>
#include <memory>
#include <string_view>
#include <thread>
#include <utility>

namespace vyr::platform::http {

namespace {

// Counts redirects, not requests: get() loops from 0 to 10, so up to 11 requests go out.
constexpr int kMostRedirects = 10;
constexpr long kLongestTransfer = 6 * 60 * 60; // seconds
constexpr int kCancelDelay = 100;              // milliseconds
constexpr std::size_t kMostIgnored = 1 << 20;  // bytes of an error's page

bool isHttps(std::string_view url) {
    return formats::startsWithNoCase(url, "https://");
}

bool isGood(int status) {
    return status >= 200 && status < 300;
}

// One request, without following where its answer leads.
class Transfer {
public:
    Transfer(const CurlLibrary& library, const Callbacks& callbacks, const std::atomic<bool>& cancel)
        : curl_(library), callbacks_(callbacks), cancel_(cancel),
          easy_(library.easyInit(), library.easyCleanup), multi_(library.multiInit(), library.multiCleanup) {}
    // A cancelled caller must not wait for a name lookup, so the handles move into a thread that
    // may outlive this object. The error buffer is a member and is therefore unhooked first; the
    // thread then touches nothing but the library and its own handles.
    ~Transfer() {
        if (!added_) return;
        curl_.easySetopt(easy_.get(), kErrorBuffer, nullptr);
        std::thread end([&curl = curl_, easy = std::move(easy_), multi = std::move(multi_)] {
            curl.multiRemove(multi.get(), easy.get()); // waits for a name that is being looked up
        });
        cancel_ ? end.detach() : end.join();
    }
    // libcurl holds the address of this object and of errorText_, so both must stay where they
    // are.
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    // Where the answer sends us, or nothing when `result` is final.
    std::string run(const Request& request, const std::string& url, Result& result);

private:
    void prepare(const Request& request, const std::string& url);
    int perform(); // libcurl's code
    void readAnswer(Result& result) const;
    bool take(std::span<const std::uint8_t> bytes);
    void respond();
    std::string failure(int code) const;

    const CurlLibrary& curl_;
    const Callbacks& callbacks_;
    const std::atomic<bool>& cancel_;
    std::unique_ptr<void, void (*)(void*)> easy_;
    std::unique_ptr<void, int (*)(void*)> multi_;
    std::string range_;
    std::array<char, kErrorSize> errorText_{};
    std::size_t ignored_ = 0;
    // added_ tells the destructor whether there is anything to take off the multi handle. aborted_
    // and writeFailed_ keep apart which callback refused, since libcurl reports both as the same
    // write error.
    bool added_ = false, responded_ = false, aborted_ = false, writeFailed_ = false;
};

void Transfer::prepare(const Request& request, const std::string& url) {
    const auto set = [&](CurlOption option, auto value) {
        return curl_.easySetopt(easy_.get(), option, value) == 0;
    };
    // The plus turns the lambda into a plain function pointer, which a C library can call.
    // Returning fewer bytes than were offered makes libcurl end the transfer.
    const auto write = +[](char* data, std::size_t size, std::size_t count, void* transfer) {
        const std::span bytes(reinterpret_cast<const std::uint8_t*>(data), size * count);
        return static_cast<Transfer*>(transfer)->take(bytes) ? bytes.size() : 0;
    };
    set(kErrorBuffer, errorText_.data());
    set(kUrl, url.c_str());
    const bool secure = isHttps(url);
    if (!set(kProtocolsText, secure ? "https" : "http")) // older libraries
        set(kProtocols, secure ? kProtocolHttps : kProtocolHttp);
    set(kUserAgent, userAgent().c_str());
    set(kConnectTimeout, static_cast<long>(request.connectTimeoutSeconds));
    set(kLowSpeedLimit, 1L); // bytes per second
    set(kLowSpeedTime, static_cast<long>(request.stallSeconds));
    set(kTimeout, kLongestTransfer);
    set(kNoSignal, 1L);
    set(kWriteFunction, write);
    set(kWriteData, this);
    // A server may answer with the whole file, which the library's own way to resume takes for an error.
    range_ = std::format("{}-", request.resumeFrom);
    if (request.resumeFrom > 0) set(kRange, range_.c_str());
}

// Waits at most 100 ms at a time so that the cancel flag is seen soon. Gives -1 when no result was
// posted, as after a cancel or a failed multi call; failure() has a text of its own for that.
int Transfer::perform() {
    added_ = curl_.multiAdd(multi_.get(), easy_.get()) == 0;
    for (int running = 1; running > 0 && !cancel_;) {
        if (curl_.multiPerform(multi_.get(), &running) != 0) break;
        if (running > 0) curl_.multiPoll(multi_.get(), nullptr, 0, kCancelDelay, nullptr);
    }
    int left = 0;
    const CurlMessage* message = curl_.multiInfoRead(multi_.get(), &left);
    return message ? message->data.result : -1;
}

void Transfer::readAnswer(Result& result) const {
    long status = 0;
    std::int64_t length = -1;
    curl_.easyGetinfo(easy_.get(), kResponseCode, &status);
    curl_.easyGetinfo(easy_.get(), kContentLength, &length);
    result.status = static_cast<int>(status);
    result.partial = status == 206;
    result.contentLength = length;
}

// The flag is set before the callback runs, so onResponse is asked once even if it throws. take()
// calls this at the first good bytes, run() for a body without any.
void Transfer::respond() {
    if (std::exchange(responded_, true)) return;
    Result answer;
    readAnswer(answer);
    aborted_ =
        callbacks_.onResponse && !callbacks_.onResponse(answer.status, answer.partial, answer.contentLength);
}

// Called by the library, which knows nothing of exceptions.
bool Transfer::take(std::span<const std::uint8_t> bytes) {
    if (cancel_) return false;
    Result answer;
    readAnswer(answer);
    // The body of a redirect or an error stays away from the callbacks. Up to 1 MiB of it is
    // swallowed, so that the transfer can end normally.
    if (!isGood(answer.status)) {
        ignored_ += bytes.size();
        return ignored_ <= kMostIgnored;
    }
    try {
        respond();
        writeFailed_ = !aborted_ && callbacks_.onData && !callbacks_.onData(bytes);
    } catch (...) {
        writeFailed_ = true;
    }
    return !aborted_ && !writeFailed_;
}

std::string Transfer::failure(int code) const {
    if (errorText_[0] != '\0') return errorText_.data();
    const char* text = code > 0 ? curl_.easyStrerror(code) : nullptr;
    return text ? text : "network error";
}

std::string Transfer::run(const Request& request, const std::string& url, Result& result) {
    if (!easy_ || !multi_) {
        result.error = "curl_easy_init failed";
        return {};
    }
    prepare(request, url);
    const int code = perform();
    readAnswer(result);
    if (code == 0 && isGood(result.status) && !cancel_) respond(); // an empty body

    const char* next = nullptr;
    curl_.easyGetinfo(easy_.get(), kRedirectUrl, &next);
    // The order matters: a cancel or a refusing callback also shows as a libcurl error, so the
    // flags are asked first. A bad status comes before the code, since take() may have cut a long
    // error page short.
    if (cancel_) {
        result.cancelled = true;
        result.error = "cancelled";
    } else if (writeFailed_) {
        result.error = "write failed";
    } else if (aborted_) {
        result.error = "aborted";
    } else if (next) {
        if (isHttps(next)) return next;
        result.error = "refused a redirect to a non-https URL";
    } else if (result.status != 0 && !isGood(result.status)) {
        result.error = std::format("HTTP {}", result.status);
    } else if (code != 0) {
        result.error = failure(code);
    } else {
        result.ok = true;
    }
    return {};
}

} // namespace

Result get(const Request& request, const Callbacks& callbacks, const std::atomic<bool>& cancel) {
    Result result;
    if (!urlAllowed(request.url)) {
        result.error = "refused: not an https:// URL";
        return result;
    }
    if (!available(&result.error)) return result;
    std::string url = request.url;
    for (int i = 0; i <= kMostRedirects; ++i) {
        result = {};
        url = Transfer(CurlLibrary::get(), callbacks, cancel).run(request, url, result);
        if (url.empty()) return result;
    }
    result.error = "too many redirects";
    return result;
}

Result getText(const std::string& url, std::string& text, std::size_t cap, const std::atomic<bool>& cancel) {
    text.clear();
    bool tooLarge = false;
    const Callbacks callbacks{[&](int, bool, std::int64_t length) {
                                  tooLarge = length > 0 && static_cast<std::uint64_t>(length) > cap;
                                  return !tooLarge;
                              },
                              [&](std::span<const std::uint8_t> bytes) {
                                  // The text stays within cap, so the subtraction cannot wrap.
                                  // With a cap of 100 and 80 bytes held, a piece of 30 is refused
                                  // whole, as 30 > 20. This catches bodies whose length was
                                  // unknown or misstated.
                                  tooLarge = bytes.size() > cap - text.size();
                                  if (!tooLarge) text.append(bytes.begin(), bytes.end());
                                  return !tooLarge;
                              }};
    Result result = get({url, 0, 20, 30}, callbacks, cancel);
    if (tooLarge) {
        result.ok = false;
        result.error = "response too large";
    }
    return result;
}

bool urlAllowed(const std::string& url) {
    const std::string lower = formats::lowerCase(url);
    constexpr std::string_view kSecure = "https://", kPlain = "http://";
    if (lower.starts_with(kSecure)) return lower.size() > kSecure.size();
    if (!lower.starts_with(kPlain)) return false;
    std::string_view host = std::string_view(lower).substr(kPlain.size());
    host = host.substr(0, host.find_first_of("/?#"));
    if (host.contains('@')) return false; // what follows it is the host
    // In "[::1]:8080" the search starts at the closing bracket, so the colons of the address are
    // not taken for the port's and "[::1]" remains. If the bracket never closes, nothing is cut
    // and the comparison below fails.
    const std::size_t port =
        host.find(':', host.starts_with('[') ? std::min(host.find(']'), host.size()) : 0);
    host = host.substr(0, port);
    return host == "localhost" || host == "127.0.0.1" || host == "[::1]";
}

std::string userAgent() {
    return std::string("Corvane/") + appVersion();
}

const char* backendName() {
    return "libcurl";
}

bool available(std::string* reason) {
    const char* error = CurlLibrary::get().error;
    if (error && reason) *reason = error;
    return !error;
}

} // namespace vyr::platform::http
