/*
 * Copies SDL's log lines into a file with the time in front and adds a last line on a fatal
 * signal. startLogFile() opens the file, then puts logHook() between SDL and the output function
 * used before, which still gets every line. The hook flushes after each message; the signal
 * handler writes straight to the descriptor.
 */
#include "platform/base/log.h"

#include "platform/base/safefs.h"

#include <SDL3/SDL_log.h>

#include <csignal>
#include <cstdio>
#include <ctime>
#include <mutex>

#include <unistd.h>

namespace vyr::platform {

namespace fs = std::filesystem;

namespace {

std::mutex gMutex; // guards writes to gLog
std::FILE* gLog = nullptr;
int gLogDescriptor = -1; // for the signal handler, which may use nothing else
SDL_LogOutputFunction gPrevFn = nullptr;
void* gPrevData = nullptr;

const char* levelWord(SDL_LogPriority priority) {
    switch (priority) {
    case SDL_LOG_PRIORITY_VERBOSE: return "VERBOSE";
    case SDL_LOG_PRIORITY_DEBUG: return "DEBUG";
    case SDL_LOG_PRIORITY_WARN: return "WARN";
    case SDL_LOG_PRIORITY_ERROR: return "ERROR";
    case SDL_LOG_PRIORITY_CRITICAL: return "CRITICAL";
    default: return "LOG";
    }
}

void SDLCALL logHook(void*, int category, SDL_LogPriority priority, const char* message) {
    // Called before the lock is taken, so the mutex covers only the file.
    if (gPrevFn) gPrevFn(gPrevData, category, priority, message);

    const std::lock_guard lock(gMutex);
    // Stays empty when the local time cannot be had.
    char clock[16] = "";
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    if (localtime_r(&now, &local)) std::strftime(clock, sizeof clock, "%H:%M:%S", &local);
    if (priority == SDL_LOG_PRIORITY_INFO)
        std::fprintf(gLog, "%s %s\n", clock, message);
    else
        std::fprintf(gLog, "%s %s: %s\n", clock, levelWord(priority), message);
    std::fflush(gLog);
}

template<std::size_t N> void crashLine(const char (&text)[N]) {
    // N counts the closing zero of the literal, which is left out.
    [[maybe_unused]] const ssize_t written = write(gLogDescriptor, text, N - 1);
}

// Only calls that are allowed in a signal handler. Every line before is flushed, so this one comes last.
void onSignal(int signal) {
    switch (signal) {
    case SIGABRT: crashLine("CRASH: SIGABRT (abort)\n"); break;
    case SIGFPE: crashLine("CRASH: SIGFPE (arithmetic error)\n"); break;
    case SIGSEGV: crashLine("CRASH: SIGSEGV (invalid memory access)\n"); break;
    case SIGILL: crashLine("CRASH: SIGILL (illegal instruction)\n"); break;
    default: crashLine("CRASH: fatal signal\n"); break;
    }
    // With the default action back, the repeated signal ends the process with its true cause.
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

} // namespace

void startLogFile(const std::string& dir, const std::string& header) {
    if (gLog || dir.empty()) return;
    safefs::ensureDir(dir);
    const fs::path path = fs::path(dir) / "corvane.log";
    std::error_code ignored;
    std::string notMoved;
    if (fs::exists(path, ignored)) safefs::movePath(path, fs::path(dir) / "corvane.prev.log", notMoved);

    // "e" closes the file in programs started by this one.
    gLog = std::fopen(path.c_str(), "we");
    // Neither hook nor handlers are installed without a file, since both write to it.
    if (!gLog) return;
    gLogDescriptor = fileno(gLog);
    std::fputs(header.c_str(), gLog);
    if (!header.empty() && !header.ends_with('\n')) std::fputc('\n', gLog);
    std::fflush(gLog);

    // Fetched before the hook is set; otherwise logHook() would find itself as the previous
    // function and call itself.
    SDL_GetLogOutputFunction(&gPrevFn, &gPrevData);
    SDL_SetLogOutputFunction(logHook, nullptr);
    for (const int signal : {SIGSEGV, SIGABRT, SIGFPE, SIGILL}) std::signal(signal, onSignal);
}

} // namespace vyr::platform
