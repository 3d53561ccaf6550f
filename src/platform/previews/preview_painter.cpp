#include "platform/previews/preview_painter.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_filesystem.h>
#include <SDL3/SDL_iostream.h>

#include <array>
#include <csignal>
#include <format>
#include <sstream>
#include <stdexcept>
#include <utility>

namespace vyr::platform {

void PreviewPainter::Closer::operator()(SDL_Process* process) const {
    SDL_KillProcess(process, true);
    SDL_WaitProcess(process, true, nullptr);
    SDL_DestroyProcess(process);
}

PreviewPainter::PreviewPainter(const std::vector<std::string>& arguments) {
    std::signal(SIGPIPE, SIG_IGN); // it may end before it has read everything
    const char* base = SDL_GetBasePath();
    const std::string program = std::string(base ? base : "") + "corvane";
    std::vector<const char*> words{program.c_str()};
    for (const std::string& argument : arguments) words.push_back(argument.c_str());
    words.insert(words.end(), {kOption, nullptr});
    const SDL_PropertiesID wanted = SDL_CreateProperties();
    SDL_SetPointerProperty(wanted, SDL_PROP_PROCESS_CREATE_ARGS_POINTER, words.data());
    SDL_SetNumberProperty(wanted, SDL_PROP_PROCESS_CREATE_STDIN_NUMBER, SDL_PROCESS_STDIO_APP);
    SDL_SetNumberProperty(wanted, SDL_PROP_PROCESS_CREATE_STDOUT_NUMBER, SDL_PROCESS_STDIO_APP);
    process_.reset(SDL_CreateProcessWithProperties(wanted));
    SDL_DestroyProperties(wanted);
    if (!process_) throw std::runtime_error(std::format("{}: {}", program, SDL_GetError()));
}

void PreviewPainter::paint(const Settings& settings, PreviewShot shot, const std::string& file) {
    std::ostringstream text;
    settings.write(text);
    text << "\npicture " << std::to_underlying(shot) << ' ' << file << '\n';
    const std::string all = text.str();
    SDL_IOStream* to = SDL_GetProcessInput(process_.get());
    if (!to || SDL_WriteIO(to, all.data(), all.size()) != all.size() || !SDL_FlushIO(to)) ended = true;
}

std::optional<std::string> PreviewPainter::answer() {
    if (ended) return "the program that draws them has ended";
    SDL_IOStream* from = SDL_GetProcessOutput(process_.get());
    std::array<char, 256> part{};
    while (const std::size_t count = SDL_ReadIO(from, part.data(), part.size()))
        heard_.append(part.data(), count);
    if (const std::size_t end = heard_.find('\n'); end != std::string::npos) {
        std::string line = heard_.substr(0, end);
        heard_.erase(0, end + 1);
        return line;
    }
    ended = SDL_GetIOStatus(from) != SDL_IO_STATUS_NOT_READY;
    return std::nullopt;
}

} // namespace vyr::platform
