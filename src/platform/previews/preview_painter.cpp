/*
 * Both ends of a conversation with a second process that draws the pictures. PreviewPainter starts
 * it, writes settings and orders to its input and collects one line of answer per order;
 * PaintOrders, inside that process, turns the input into a queue. A newer order replaces the older
 * ones: paint() sends "stop" first, and answer() drops the lines that belong to them.
 */
#include "platform/previews/preview_painter.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_filesystem.h>
#include <SDL3/SDL_iostream.h>

#include <algorithm>
#include <array>
#include <csignal>
#include <format>
#include <sstream>
#include <stdexcept>
#include <utility>

#include <sys/resource.h>

namespace vyr::platform {

void PreviewPainter::Closer::operator()(SDL_Process* process) const {
    // Destroying the handle alone would leave the process running, and without the wait a dead one
    // would remain in the process table.
    SDL_KillProcess(process, true);
    SDL_WaitProcess(process, true, nullptr);
    SDL_DestroyProcess(process);
}

PreviewPainter::PreviewPainter(const std::vector<std::string>& arguments, bool patient) {
    std::signal(SIGPIPE, SIG_IGN); // it may end before it has read everything
    const char* base = SDL_GetBasePath();
    const std::string program = std::string(base ? base : "") + "corvane";
    // Holds bare pointers into program and arguments, which must live until the process is
    // created; the null at the end closes the list.
    std::vector<const char*> words{program.c_str()};
    for (const std::string& argument : arguments) words.push_back(argument.c_str());
    words.insert(words.end(), {kOption, "--mute", nullptr});
    const SDL_PropertiesID wanted = SDL_CreateProperties();
    SDL_SetPointerProperty(wanted, SDL_PROP_PROCESS_CREATE_ARGS_POINTER, words.data());
    SDL_SetNumberProperty(wanted, SDL_PROP_PROCESS_CREATE_STDIN_NUMBER, SDL_PROCESS_STDIO_APP);
    SDL_SetNumberProperty(wanted, SDL_PROP_PROCESS_CREATE_STDOUT_NUMBER, SDL_PROCESS_STDIO_APP);
    process_.reset(SDL_CreateProcessWithProperties(wanted));
    SDL_DestroyProperties(wanted);
    if (!process_) throw std::runtime_error(std::format("{}: {}", program, SDL_GetError()));
    const Sint64 id =
        SDL_GetNumberProperty(SDL_GetProcessProperties(process_.get()), SDL_PROP_PROCESS_PID_NUMBER, 0);
    // A patient painter runs at lower priority, leaving the processor to more urgent work.
    if (patient && id > 0) setpriority(PRIO_PROCESS, static_cast<id_t>(id), 5);
}

void PreviewPainter::paint(const Settings& settings, PreviewShot shot, const std::string& file) {
    std::ostringstream text;
    if (awaited_ > 0) text << "stop\n";
    ++awaited_;
    settings.write(text);
    text << "\npicture " << std::to_underlying(shot) << ' ' << file << '\n';
    const std::string all = text.str();
    SDL_IOStream* to = SDL_GetProcessInput(process_.get());
    if (!to || SDL_WriteIO(to, all.data(), all.size()) != all.size() || !SDL_FlushIO(to)) ended = true;
}

// Meant to be asked repeatedly: the reads do not wait, and half a line stays in heard_ for the
// next call.
std::optional<std::string> PreviewPainter::answer() {
    if (ended) return "the program that draws them has ended";
    SDL_IOStream* from = SDL_GetProcessOutput(process_.get());
    std::array<char, 256> part{};
    while (const std::size_t count = SDL_ReadIO(from, part.data(), part.size()))
        heard_.append(part.data(), count);
    for (std::size_t end; (end = heard_.find('\n')) != std::string::npos;) {
        std::string line = heard_.substr(0, end);
        heard_.erase(0, end + 1);
        // After two orders the first line brings awaited_ from 2 to 1 and is dropped; the second
        // brings it to 0 and is returned. This needs exactly one line per order, also for those
        // given up.
        if (--awaited_ == 0) return line;
    }
    // Not ready means that the process is merely silent. Anything else counts as its end, which
    // the next call reports.
    ended = SDL_GetIOStatus(from) != SDL_IO_STATUS_NOT_READY;
    return std::nullopt;
}

// --- In the painter ----------------------------------------------------------------------------------------

void PaintOrders::read(std::istream& from) {
    Order order;
    for (std::string line; std::getline(from, line);) {
        const std::lock_guard lock(mutex_);
        if (line.contains('=')) {
            order.settings.push_back(line);
            continue;
        }
        // With orders 0 and 1 read, stopped_ becomes 2: both are given up, and the next one,
        // number 2, is not.
        if (line == "stop") stopped_ = count_;
        std::istringstream words(line);
        std::string word;
        int shot = 0;
        if (!(words >> word >> shot) || word != "picture" || !std::getline(words >> std::ws, order.file))
            continue;
        order.shot = static_cast<PreviewShot>(std::clamp(shot, 0, 3));
        order.number = count_++;
        // Leaves an empty order behind, so settings of one picture do not leak into the next.
        orders_.push_back(std::exchange(order, {}));
        told_.notify_one();
    }
    const std::lock_guard lock(mutex_);
    ended_ = true;
    told_.notify_one();
}

std::optional<PaintOrders::Order> PaintOrders::next() {
    std::unique_lock lock(mutex_);
    told_.wait(lock, [&] { return ended_ || !orders_.empty(); });
    // Reached empty only after the input has ended; orders still queued at that point are handed
    // out first.
    if (orders_.empty()) return std::nullopt;
    Order order = std::move(orders_.front());
    orders_.pop_front();
    return order;
}

bool PaintOrders::givenUp(const Order& order) {
    const std::lock_guard lock(mutex_);
    return order.number < stopped_;
}

} // namespace vyr::platform
