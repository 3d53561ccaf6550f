// Plays one film: pictures in step with the sound that is heard, or with the clock where there is none.
// Main thread only.
#pragma once

#include "platform/sound/audio.h"
#include "render/drawing.h"

#include <SDL3/SDL_events.h>
#include <SDL3/SDL_render.h>
#include <SDL3/SDL_timer.h>

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

namespace vyr::platform {

// A source of pictures and the sound between them.
class MovieDecoder {
public:
    virtual ~MovieDecoder() = default;
    virtual int width() const = 0;
    virtual int height() const = 0;
    virtual double fps() const = 0;     // 0: unknown
    virtual int sampleRate() const = 0; // 0: silent
    virtual int channels() const = 0;
    virtual int frameCount() const = 0;              // 0: unknown
    virtual bool nextFrame() = 0;                    // false: the film ends, or is damaged
    virtual const std::uint32_t* pixels() const = 0; // 0xAARRGGBB
    virtual std::vector<std::int16_t> takeAudio() = 0;
};

std::unique_ptr<MovieDecoder> openVqaMovie(const std::string& path, std::string& error); // null: failed
std::unique_ptr<MovieDecoder> openPs1Movie(const std::string& image, const std::string& entry,
                                           std::string& error);

class MoviePlayer {
public:
    explicit MoviePlayer(SDL_Renderer* renderer) : renderer_(renderer) {}
    ~MoviePlayer() { stop(); }
    MoviePlayer(const MoviePlayer&) = delete;
    MoviePlayer& operator=(const MoviePlayer&) = delete;

    // The audio may be null. False: there is nothing to show.
    bool start(std::unique_ptr<MovieDecoder> decoder, Audio* audio, float volume);
    void stop();
    bool playing() const { return decoder_ != nullptr; }
    void handleEvent(const SDL_Event& event); // Enter, Escape, Space and clicks end the film
    void render(bool smooth, std::uint64_t now = SDL_GetTicksNS()); // fills the whole target

    int shownFrame() const { return shownFrame_; } // -1: none yet
    // Where the picture goes: as large as fits, in whole multiples of its size unless it is drawn smoothly.
    static SDL_FRect placeOf(int movieWidth, int movieHeight, float outputWidth, float outputHeight,
                             bool smooth);

private:
    struct Frame {
        int index = 0;
        std::vector<std::uint32_t> pixels;
    };

    void decodeOne();
    void decodeAhead();
    void advanceClock(double elapsed);
    void showDueFrames();
    double secondsOf(std::uint64_t soundBytes) const;
    double soundWaiting() const; // seconds
    double frameRate() const { return decoder_->fps() > 0 ? decoder_->fps() : 15; }

    SDL_Renderer* renderer_; // not owned
    Audio* audio_ = nullptr; // not owned; may be null
    std::unique_ptr<MovieDecoder> decoder_;
    render::TexturePtr texture_;
    std::deque<Frame> frames_; // decoded, not yet due
    std::vector<std::vector<std::uint32_t>> spareBuffers_;
    int nextFrame_ = 0;
    int shownFrame_ = -1;
    bool ended_ = false; // nothing is left to decode

    double clock_ = 0;         // seconds of the film gone by
    std::uint64_t lastNs_ = 0; // 0: time stands still
    bool soundLeads_ = false;  // the clock follows the sound
    double soundQueued_ = 0;   // seconds, since the start
    double standstill_ = 0;    // seconds since the sound last moved
};

} // namespace vyr::platform
