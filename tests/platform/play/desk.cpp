/*
 * Starts a virtual X server and the game on it, then plays by sending key and mouse events and
 * reading files. The constructor needs its order: the server reports its display number through a
 * pipe, Hands connects to that display, and then the game starts there. Input goes through Hands
 * to the server, while frames, pictures and log text come back through the frame log, the server's
 * screen file and the game's log. Waiting is built on readFrames(), which counts what frames() and
 * ticks() wait for.
 */
#include "desk.h"

#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <format>
#include <stdexcept>
#include <thread>

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace vyr::test {

namespace {

constexpr auto kPatience = std::chrono::seconds(60); // a busy machine may hold a frame up for long

} // namespace

Process::Process(const std::vector<std::string>& command, int inheritedPipe) {
    std::vector<char*> arguments;
    for (const std::string& word : command) arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    id_ = fork();
    // The parent leaves here. A failed fork gives -1, which running() reports as not running.
    if (id_ != 0) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // The pipe was opened close-on-exec; this one end must survive execvp, or the server could not
    // write its display number to it.
    if (inheritedPipe >= 0) fcntl(inheritedPipe, F_SETFD, 0);
    execvp(arguments[0], arguments.data());
    // _exit skips the exit handlers and stream buffers copied from the test program, which belong
    // to the parent.
    _exit(127);
}

Process::~Process() {
    if (!running()) return;
    kill(id_, SIGTERM);
    for (int i = 0; i < 100 && running(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(50));
    if (!running()) return;
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
}

bool Process::running() {
    // waitpid gives 0 while the program lives. Otherwise it is gone and collected, so id_ is
    // cleared, lest a later kill hit a number the system has given to another process.
    if (id_ > 0 && waitpid(id_, nullptr, WNOHANG) != 0) id_ = 0;
    return id_ > 0;
}

// The server's own way to take events from a program. Loaded while running, as only this test needs it.
class Desk::Hands {
public:
    explicit Hands(const std::string& display) : display_(open_(display.c_str())) {
        if (!display_) throw std::runtime_error("no display " + display);
    }
    ~Hands() { close_(display_); }
    Hands(const Hands&) = delete;
    Hands& operator=(const Hands&) = delete;

    static bool available() { return fakeKey_ != nullptr; }

    void move(float x, float y) {
        // -1 stands for the screen the pointer is on. XSync then sends the request and waits until
        // the server has handled it; without it the event could stay in the client's buffer.
        fakeMotion_(display_, -1, static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y)), 0);
        sync_(display_, 0);
    }
    void button(unsigned button, bool down) {
        fakeButton_(display_, button, down, 0);
        sync_(display_, 0);
    }
    void key(const std::string& name, bool down) {
        const std::string full = name == "ctrl" ? "Control_L" : name == "shift" ? "Shift_L" : name;
        const unsigned char code = codeOf_(display_, symbolOf_(full.c_str()));
        if (code == 0) throw std::runtime_error("no key " + name);
        fakeKey_(display_, code, down, 0);
        sync_(display_, 0);
    }

private:
    template<class Function> static Function* function(const char* name) {
        // A failed load leaves the pointers below null, which available() shows before a Hands is
        // made. Their signatures are written out by hand and must match those of the libraries.
        static void* library = dlopen("libXtst.so.6", RTLD_NOW | RTLD_GLOBAL); // brings libX11 along
        return library ? reinterpret_cast<Function*>(dlsym(library, name)) : nullptr;
    }
    static inline const auto open_ = function<void*(const char*)>("XOpenDisplay");
    static inline const auto close_ = function<int(void*)>("XCloseDisplay");
    static inline const auto sync_ = function<int(void*, int)>("XSync");
    static inline const auto symbolOf_ = function<unsigned long(const char*)>("XStringToKeysym");
    static inline const auto codeOf_ = function<unsigned char(void*, unsigned long)>("XKeysymToKeycode");
    static inline const auto fakeMotion_ =
        function<int(void*, int, int, int, unsigned long)>("XTestFakeMotionEvent");
    static inline const auto fakeButton_ =
        function<int(void*, unsigned, int, unsigned long)>("XTestFakeButtonEvent");
    static inline const auto fakeKey_ =
        function<int(void*, unsigned, int, unsigned long)>("XTestFakeKeyEvent");

    void* display_;
};

bool Desk::available() {
    return Hands::available() && std::system("command -v Xvfb >/dev/null") == 0;
}

Desk::Desk(const std::string& settings, const std::vector<std::string>& options)
    : userDir((dir / "user").string()), frameFile_((dir / "frames").string()) {
    writeText(std::filesystem::path(userDir) / "settings.ini", settings);
    int ends[2]{};
    if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    server_ = std::make_unique<Process>(
        std::vector<std::string>{"Xvfb", "-displayfd", std::to_string(ends[1]), "-nolisten", "tcp", "-screen",
                                 "0", std::to_string(kWidth) + "x" + std::to_string(kHeight) + "x24",
                                 "-fbdir", dir.path().string()},
        ends[1]);
    // With this copy of the write end open, read would never report the end of the pipe if the
    // server died.
    close(ends[1]);
    char number[16] = "";
    // The number may come in pieces, so reading goes on until its newline. At most 15 bytes go
    // into the zeroed array, which leaves a terminator for strchr.
    for (std::size_t length = 0; length < sizeof number - 1 && !std::strchr(number, '\n');) {
        const ssize_t got = read(ends[0], number + length, sizeof number - 1 - length);
        if (got <= 0) break;
        length += static_cast<std::size_t>(got);
    }
    close(ends[0]);
    if (!std::strchr(number, '\n')) throw std::runtime_error("the X server did not start");
    const std::string display = ":" + std::to_string(std::atoi(number));
    hands_ = std::make_unique<Hands>(display);

    // OpenGL instead of Vulkan: the software driver gives each set of descriptors a memory mapping of its
    // own, and a long battle has more of them than the system allows one process.
    std::vector<std::string> command{"env",
                                     "VK_DRIVER_FILES=/dev/null",
                                     "DISPLAY=" + display,
                                     "SDL_VIDEO_DRIVER=x11",
                                     "SDL_AUDIO_DRIVER=dummy",
                                     "VYR_FRAME_LOG=" + frameFile_,
                                     CORVANE_SAMPLE_DIR "/../corvane",
                                     "--window",
                                     std::format("{}x{}", kWidth, kHeight),
                                     "--user-dir",
                                     userDir,
                                     "--data",
                                     CORVANE_SAMPLE_DIR "/data"};
    command.insert(command.end(), options.begin(), options.end());
    game_ = std::make_unique<Process>(command);
    frames(5);
}

Desk::~Desk() = default;

// --- Hands -------------------------------------------------------------------------------------------------

void Desk::key(const std::string& name) {
    const std::size_t plus = name.find('+');
    const std::string held = plus == std::string::npos ? "" : name.substr(0, plus);
    if (!held.empty()) hold(held);
    // Without a plus, npos + 1 wraps to 0 and the whole name is the key. For "ctrl+1" ctrl goes
    // down first and comes up last, around the 1.
    hold(name.substr(plus + 1));
    letGo(name.substr(plus + 1));
    if (!held.empty()) letGo(held);
}

void Desk::click(float x, float y, unsigned button) {
    hands_->move(x, y);
    hands_->button(button, true);
    hands_->button(button, false);
}

void Desk::hold(const std::string& key) {
    hands_->key(key, true);
}

void Desk::letGo(const std::string& key) {
    hands_->key(key, false);
}

void Desk::drag(float x0, float y0, float x1, float y1) {
    hands_->move(x0, y0);
    hands_->button(1, true);
    // The waits let the game draw between press, movement and release.
    frames(1);
    hands_->move(x1, y1);
    frames(1);
    hands_->button(1, false);
    frames(1);
}

// --- Eyes --------------------------------------------------------------------------------------------------

// A line for each frame: "1.234 cpu 5.67 frame 16.67 ticks 1 ...".
void Desk::readFrames() {
    if (!frames_.is_open()) frames_.open(frameFile_);
    // Clears the end-of-file mark of the last call, or lines written since would not be read.
    // While the file does not exist yet, the open is tried again next time.
    frames_.clear();
    for (std::string part; std::getline(frames_, part);) {
        line_ += part;
        // Text without a newline stays in line_: "1.23" now and "4 cpu ..." later make one line.
        if (frames_.eof()) return; // not whole yet
        double at = 0, cpu = 0, frame = 0;
        int ticks = 0;
        if (std::sscanf(line_.c_str(), "%lf cpu %lf frame %lf ticks %d", &at, &cpu, &frame, &ticks) == 4) {
            ++frameCount;
            tickCount += ticks;
        }
        line_.clear();
    }
}

// The frame that is being drawn may have missed what was done last.
void Desk::frames(int count) {
    readFrames();
    // From frameCount 10, frames(1) waits for 12: frame 11 may have begun before the call.
    const int end = frameCount + count + 1;
    for (const auto until = std::chrono::steady_clock::now() + kPatience; frameCount < end; readFrames()) {
        if (!game_->running()) throw std::runtime_error("the game has ended:\n" + log());
        if (std::chrono::steady_clock::now() > until) throw std::runtime_error("the game hangs:\n" + log());
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

void Desk::ticks(int count) {
    readFrames();
    // May run past the goal, since frames(1) waits for two lines and a frame can hold several
    // ticks. A count of 0 or less does not wait at all.
    for (const int end = tickCount + count; tickCount < end;) frames(1);
}

// The server keeps its screen in a file: a header of big-endian numbers, the colour map, the pixels.
Picture Desk::picture() const {
    const std::string file = readText(dir / "Xvfb_screen0");
    const auto number = [&](std::size_t index) {
        std::size_t value = 0;
        for (std::size_t i = 0; i < 4; ++i)
            value = value << 8 | static_cast<unsigned char>(file.at(4 * index + i));
        return value;
    };
    // Field 0 is the header's length, 19 the number of colours at 12 bytes each, 12 the bytes in a
    // row. With 256 colours the pixels begin 3072 bytes after the header.
    const std::size_t pixels = number(0) + 12 * number(19), pitch = number(12);
    Picture result(SDL_CreateSurface(kWidth, kHeight, SDL_PIXELFORMAT_XRGB8888));
    // Row by row, as the surface may pad its rows differently from the file.
    for (int y = 0; y < kHeight; ++y)
        file.copy(static_cast<char*>(result->pixels) + y * result->pitch, 4 * kWidth,
                  pixels + static_cast<std::size_t>(y) * pitch);
    return result;
}

void Desk::show(const std::string& name) const {
    const char* folder = std::getenv("CORVANE_SCREENSHOTS");
    if (folder) SDL_SavePNG(picture().get(), (std::string(folder) + "/play-" + name + ".png").c_str());
}

std::string Desk::log() const {
    return readText(std::filesystem::path(userDir) / "corvane.log");
}

} // namespace vyr::test
