// A web server on this machine for tests of downloads. Each path has an answer, sound or not; every request
// is recorded.
#pragma once

#include <atomic>
#include <charconv>
#include <cstdint>
#include <format>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace vyr::test {

// One thread takes connections one after another, so a stalled answer holds up all later ones.
// Tests change answers and read requests from their own thread; the mutex guards both containers.
class HttpServer {
public:
    struct Answer {
        std::string body{};
        int status = 200;
        std::string location{};       // of a redirect
        // If false, the Range header is ignored and the whole body goes out with the set status.
        bool ranges = true;           // answers 206 when asked for a part
        bool length = true;           // announces the body's length
        // The announced length stays that of the uncut body, so the client can tell that bytes are
        // missing.
        std::size_t cutAfter = ~0ull; // bytes of the body, then the connection ends
        int cuts = 1 << 30;           // so many answers are cut, the others whole
        bool stalls = false;          // says nothing more instead of ending
    };

    // Port 0 lets the system choose a free one, and getsockname() tells which. The socket already
    // listens when the thread starts, so a client may connect as soon as the constructor is done.
    HttpServer() {
        socket_ = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
        listen(socket_, 16);
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        thread_ = std::thread([this] { run(); });
    }
    // The thread must have ended before the socket is closed, since it polls and accepts on it.
    ~HttpServer() {
        stop_ = true;
        thread_.join();
        close(socket_);
    }

    std::string url(const std::string& path) const {
        return std::format("http://127.0.0.1:{}{}", port, path);
    }
    // Replaces the whole answer, and with it the count of cuts still to come.
    void set(const std::string& path, Answer answer) {
        const std::scoped_lock lock(mutex_);
        answers_[path] = std::move(answer);
    }
    // With all headers, in the order they came.
    std::vector<std::string> requests() const {
        const std::scoped_lock lock(mutex_);
        return requests_;
    }
    void forget() {
        const std::scoped_lock lock(mutex_);
        requests_.clear();
    }

    std::uint16_t port = 0;

private:
    void run() {
        while (!stop_) {
            pollfd waiting{socket_, POLLIN, 0};
            // The short wait lets the loop notice stop_ within about 20 milliseconds when nobody
            // connects.
            if (poll(&waiting, 1, 20) <= 0) continue;
            const int client = accept(socket_, nullptr, nullptr);
            serve(client);
            close(client);
        }
    }

    void serve(int client) {
        std::string request;
        char piece[4096];
        // Reads up to the blank line after the headers. If the client closes or is silent for two
        // seconds, it gets no answer and nothing is recorded.
        while (!request.contains("\r\n\r\n")) {
            pollfd waiting{client, POLLIN, 0};
            if (stop_ || poll(&waiting, 1, 2000) <= 0) return;
            const ssize_t length = recv(client, piece, sizeof piece, 0);
            if (length <= 0) return;
            request.append(piece, static_cast<std::size_t>(length));
            if (request[0] == 0x16) break; // the greeting of a secure connection
        }
        // For "GET /a HTTP/1.1" start is 4 and the path is "/a".
        const std::size_t start = request.find(' ') + 1;
        const std::string path = request.substr(start, request.find(' ', start) - start);
        Answer answer{.body = "not here", .status = 404};
        {
            const std::scoped_lock lock(mutex_);
            requests_.push_back(request);
            if (const auto known = answers_.find(path); known != answers_.end()) {
                // Counts in the stored answer, before it is copied. With cuts = 2 the first two
                // answers are cut; the third finds 0, removes the limit, and all later ones are
                // whole.
                if (known->second.cutAfter != ~0ull && known->second.cuts-- <= 0)
                    known->second.cutAfter = ~0ull;
                answer = known->second;
            }
        }
        std::size_t from = 0;
        // Only the first byte asked for is read; an end after the "-" is ignored. With a body of
        // 10 bytes, "bytes=4-" gives 206 and the last six, "bytes=10-" gives 416 and nothing.
        if (const std::size_t range = request.find("Range: bytes=");
            range != std::string::npos && answer.ranges) {
            std::from_chars(request.data() + range + 13, request.data() + request.size(), from);
            answer.status = from < answer.body.size() ? 206 : 416;
        }
        // The limit matters for a start beyond the body, where substr() would throw.
        const std::string body = answer.body.substr(std::min(from, answer.body.size()));
        std::string head = std::format("HTTP/1.1 {} Answer\r\nConnection: close\r\n", answer.status);
        if (answer.length) head += std::format("Content-Length: {}\r\n", body.size());
        if (!answer.location.empty()) head += "Location: " + answer.location + "\r\n";
        sendAll(client, head + "\r\n" + body.substr(0, answer.cutAfter));
        while (answer.stalls && !stop_) {
            pollfd waiting{client, POLLIN, 0};
            if (poll(&waiting, 1, 20) > 0) return; // the other side has gone
        }
    }

    static void sendAll(int client, std::string_view text) {
        while (!text.empty()) {
            // MSG_NOSIGNAL turns writing to a closed connection into an error; otherwise SIGPIPE
            // could end the test process. One call may take only part of the text, hence the loop.
            const ssize_t length = send(client, text.data(), text.size(), MSG_NOSIGNAL);
            if (length <= 0) return;
            text.remove_prefix(static_cast<std::size_t>(length));
        }
    }

    int socket_ = -1;
    std::atomic<bool> stop_ = false;
    mutable std::mutex mutex_;
    std::map<std::string, Answer> answers_;
    std::vector<std::string> requests_;
    std::thread thread_;
};

} // namespace vyr::test
