/*
 * Decodes a film some frames ahead and shows each picture once the film's clock reaches it.
 * Starting a film fills the frame queue; from then on each render call decodes further, moves the
 * clock, uploads the picture that is due and draws it. While the sound leads, the clock is the
 * length of sound already heard, otherwise it adds up the time between calls. Stopping resets the
 * playback state, so a film may end from within render or an event.
 */
#include "platform/sound/movie_player.h"

#include "formats/archives/ps1_movie.h"
#include "formats/data/vqa.h"
#include "platform/base/output_size.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::platform {

namespace {

constexpr std::size_t kFramesAhead = 8;
// The higher limit is for films whose sound lags behind their pictures in the file; it also bounds
// the memory held in frames.
constexpr std::size_t kMostFramesAhead = 30; // while the sound needs them
constexpr double kSoundAhead = 0.35;         // seconds
constexpr double kSoundRest = 0.005;         // waits in the converter for more
constexpr double kLongestStandstill = 0.25;  // seconds until the sound no longer leads
constexpr double kLongestFrame = 0.05;       // a slow frame says little about the sound
constexpr double kSoundAfterEnd = 1;         // seconds

class VqaMovie : public MovieDecoder {
public:
    int width() const override { return static_cast<int>(decoder.width); }
    int height() const override { return static_cast<int>(decoder.height); }
    double fps() const override { return decoder.fps; }
    int sampleRate() const override { return static_cast<int>(decoder.sampleRate); }
    int channels() const override { return static_cast<int>(decoder.channels); }
    int frameCount() const override { return static_cast<int>(decoder.frameCount); }
    bool nextFrame() override { return decoder.nextFrame(); }
    const std::uint32_t* pixels() const override { return decoder.pixels.data(); }
    std::vector<std::int16_t> takeAudio() override { return decoder.takeAudio(); }

    formats::VqaDecoder decoder;
};

class Ps1Movie : public MovieDecoder {
public:
    int width() const override { return decoder.width; }
    int height() const override { return decoder.height; }
    double fps() const override { return 15; }
    int sampleRate() const override { return decoder.audioRate; }
    int channels() const override { return decoder.stereo ? 2 : 1; }
    int frameCount() const override { return 0; }
    bool nextFrame() override { return decoder.nextFrame(); }
    const std::uint32_t* pixels() const override { return decoder.pixels.data(); }
    std::vector<std::int16_t> takeAudio() override { return decoder.takeAudio(); }

    formats::ps1::Disc disc;
    // Declared after the disc and so destroyed before it, since members go in reverse order.
    formats::ps1::StrDecoder decoder; // reads from it
};

} // namespace

std::unique_ptr<MovieDecoder> openVqaMovie(const std::string& path, std::string& error) {
    auto movie = std::make_unique<VqaMovie>();
    if (movie->decoder.open(path)) return movie;
    error = movie->decoder.error;
    return nullptr;
}

std::unique_ptr<MovieDecoder> openPs1Movie(const std::string& image, const std::string& entry,
                                           std::string& error) {
    // Disc and decoder live together on the heap, so handing over the pointer leaves the disc
    // where the decoder reads it.
    auto movie = std::make_unique<Ps1Movie>();
    if (!movie->disc.open(image)) {
        error = movie->disc.error;
        return nullptr;
    }
    const formats::ps1::FatEntry* film = movie->disc.xaEntry(entry);
    if (film && movie->decoder.open(movie->disc, *film)) return movie;
    error = "no movie " + entry + " on the disc";
    return nullptr;
}

bool MoviePlayer::start(std::unique_ptr<MovieDecoder> decoder, Audio* audio, float volume) {
    // The former film ends even if the new one then turns out to have nothing to show.
    stop();
    if (!decoder || decoder->width() <= 0 || decoder->height() <= 0) return false;
    decoder_ = std::move(decoder);
    audio_ = audio;
    texture_.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STREAMING,
                                     decoder_->width(), decoder_->height()));
    if (const int rate = decoder_->sampleRate(); rate > 0) {
        // Opened before the first decoding, because decodeOne drops the sound of its frames unless
        // soundLeads_ is set.
        soundLeads_ = audio_ && audio_->openMovieAudio(rate, decoder_->channels(), volume);
        SDL_Log("Movie sound: %d Hz, %d ch, %s", rate, decoder_->channels(),
                soundLeads_ ? "playing" : "unavailable");
    }
    decodeAhead();
    if (frames_.empty()) {
        stop();
        return false;
    }
    return true;
}

// May be called at any time, also twice. The spare pixel buffers stay: decodeOne gives them the
// next film's size when it fills them.
void MoviePlayer::stop() {
    if (audio_) audio_->stopMovieAudio();
    audio_ = nullptr;
    texture_.reset();
    decoder_.reset();
    frames_.clear();
    nextFrame_ = 0;
    shownFrame_ = -1;
    ended_ = soundLeads_ = false;
    lastNs_ = 0;
    clock_ = standstill_ = 0;
    soundQueued_ = 0;
}

void MoviePlayer::handleEvent(const SDL_Event& event) {
    const auto ends = [](SDL_Keycode key) {
        return key == SDLK_RETURN || key == SDLK_ESCAPE || key == SDLK_SPACE || key == SDLK_KP_ENTER;
    };
    // Repeats of a key that was already held down when the film began do not end it.
    if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN ||
        (event.type == SDL_EVENT_KEY_DOWN && !event.key.repeat && ends(event.key.key)))
        stop();
}

// --- Decoding ----------------------------------------------------------------------------------------------

void MoviePlayer::decodeAhead() {
    while (!ended_ && frames_.size() < kFramesAhead) decodeOne();
    // Eight frames are enough for the pictures, but while less than 0.35 s of sound waits,
    // decoding goes on, up to 30 frames.
    while (!ended_ && soundLeads_ && frames_.size() < kMostFramesAhead && soundWaiting() < kSoundAhead)
        decodeOne();
}

void MoviePlayer::decodeOne() {
    ended_ = !decoder_->nextFrame();
    // Taken even when no frame came, so that sound left in the decoder is queued before the stream
    // is told that it ends.
    const std::vector<std::int16_t> sound = decoder_->takeAudio();
    if (soundLeads_) {
        audio_->queueMovieAudio(sound);
        soundQueued_ += secondsOf(sound.size() * 2);
        if (ended_) audio_->endMovieAudio();
    }
    if (ended_) return;

    Frame frame{nextFrame_++, {}};
    if (!spareBuffers_.empty()) {
        frame.pixels = std::move(spareBuffers_.back());
        spareBuffers_.pop_back();
    }
    const auto size =
        static_cast<std::size_t>(decoder_->width()) * static_cast<std::size_t>(decoder_->height());
    // A copy, because the decoder goes on to later frames before this one is due.
    frame.pixels.assign(decoder_->pixels(), decoder_->pixels() + size);
    frames_.push_back(std::move(frame));
}

double MoviePlayer::secondsOf(std::uint64_t bytes) const {
    // Two bytes a sample: at 22050 Hz in stereo, 88200 bytes are one second. Called just while the
    // sound leads, which needs a sample rate above 0.
    return static_cast<double>(bytes) / (2.0 * decoder_->channels() * decoder_->sampleRate());
}

double MoviePlayer::soundWaiting() const {
    return secondsOf(audio_->movieAudioQueuedBytes());
}

// --- Time --------------------------------------------------------------------------------------------------

// The sound that was heard sets the pace. Once it is missing, has run out or stands still, time goes on by
// the clock from where the film is, and the rest is silent: late sound would be worse.
void MoviePlayer::advanceClock(double elapsed) {
    if (!soundLeads_) {
        clock_ += elapsed;
        return;
    }
    // With 2.0 s queued and 0.4 s still waiting, 1.6 s were heard.
    const double heard = soundQueued_ - soundWaiting();
    // An empty queue alone is no end, as the next frames may bring sound. It counts once the film
    // is decoded to its end or 30 frames are held and still none came.
    const bool ranOut = soundWaiting() < kSoundRest && (ended_ || frames_.size() >= kMostFramesAhead);
    // A call adds at most 0.05 s, so one long hitch of 2 s does not end the sound's lead; it takes
    // about five calls without progress. A paused device adds nothing, and the film waits with it.
    if (heard > clock_)
        standstill_ = 0;
    else if (!audio_->devicePaused())
        standstill_ += std::min(elapsed, kLongestFrame);
    soundLeads_ = audio_->movieAudioOpen() && !ranOut && standstill_ < kLongestStandstill;
    // The larger value keeps the film from running backwards. With the stream gone, the queue no
    // longer tells what was heard, and the clock keeps its place.
    if (audio_->movieAudioOpen()) clock_ = std::max(clock_, heard);
    // The lead does not come back before the next start; decodeOne discards the sound of later
    // frames.
    if (!soundLeads_) audio_->stopMovieAudio();
}

// Frames that became due together are dropped but for the last.
void MoviePlayer::showDueFrames() {
    // At 0.5 s and 15 frames a second this is 7, so frames 0 to 7 are due. Frame 0 is due at time
    // 0, before the clock has moved.
    const double due = std::floor(clock_ * frameRate());
    while (!frames_.empty() && frames_.front().index <= due) {
        Frame frame = std::move(frames_.front());
        frames_.pop_front();
        // Just the last due frame is uploaded, but the buffers of the dropped ones are kept for
        // reuse too.
        if (frames_.empty() || frames_.front().index > due) {
            shownFrame_ = frame.index;
            if (texture_)
                SDL_UpdateTexture(texture_.get(), nullptr, frame.pixels.data(), decoder_->width() * 4);
        }
        spareBuffers_.push_back(std::move(frame.pixels));
    }
}

void MoviePlayer::render(bool smooth, std::uint64_t now) {
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    SDL_RenderClear(renderer_);
    if (!decoder_) return;

    decodeAhead();
    // Time starts once the first picture is on the screen: that may take a while when the program starts.
    if (shownFrame_ >= 0) {
        // True in the first call after a picture was shown: the sound starts here, and no time is
        // counted yet.
        if (lastNs_ == 0 && soundLeads_) audio_->playMovieAudio();
        if (lastNs_ != 0) advanceClock(static_cast<double>(now - lastNs_) / 1e9);
        lastNs_ = now;
    }
    showDueFrames();
    // The last picture keeps its full time: 150 frames at 15 a second end at 10 s. Leading sound
    // may go on to 11 s; if it runs out sooner, the lead ends and so does the extra second.
    const double end = nextFrame_ / frameRate() + (soundLeads_ ? kSoundAfterEnd : 0);
    if (ended_ && frames_.empty() && clock_ >= end) {
        stop();
        return;
    }

    if (!texture_ || shownFrame_ < 0) return;
    SDL_SetTextureScaleMode(texture_.get(), smooth ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST);
    const SDL_Point size = drawingSize(renderer_);
    const SDL_FRect place = placeOf(decoder_->width(), decoder_->height(), static_cast<float>(size.x),
                                    static_cast<float>(size.y), smooth);
    SDL_RenderTexture(renderer_, texture_.get(), nullptr, &place);
}

SDL_FRect MoviePlayer::placeOf(int movieWidth, int movieHeight, float outputWidth, float outputHeight,
                               bool smooth) {
    const auto w = static_cast<float>(movieWidth), h = static_cast<float>(movieHeight);
    float scale = std::min(outputWidth / w, outputHeight / h);
    // A 640x400 film on 1920x1080 fits 2.7 times and is drawn twice as large, 1280x800 at (320,
    // 140). Below 1 the fraction stays, as rounding down would give a size of 0.
    if (!smooth && scale >= 1) scale = std::floor(scale);
    return {(outputWidth - w * scale) / 2, (outputHeight - h * scale) / 2, w * scale, h * scale};
}

} // namespace vyr::platform
