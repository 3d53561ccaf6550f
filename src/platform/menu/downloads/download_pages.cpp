/*
 * Keeps the chosen packs, remembered disk answers and scrolling layout that the download pages
 * share. A finished installation passes through poll into the settings, while installed and
 * missingFor3d answer from the disk or, when pretended_ is 0 or 1, from a made-up state. Drawing
 * starts with beginPage, which sets unit_, originY_ and lineY_. The line helpers then draw at
 * lineY_ and move it down, and endPage turns its last value into the scroll height that the next
 * frame begins with.
 */
#include "platform/menu/downloads/download_pages.h"

#include "platform/downloads/http.h"
#include "render/sprites/art_pack.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_misc.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace vyr::platform {

using render::ArtPack;
using render::tr;
using render::trf;

// Without a newly installed name the settings stay as they are. An art-only pack changes artPack
// but leaves modelPack and models3d alone.
void DownloadPages::poll() {
    std::string name;
    if (!Packs::instance().takeInstalled(name)) return;
    settings_.artPack = name;
    // Asks Packs itself, because the member installed() may answer with a pretended state or with
    // another redesign pack.
    const bool models = Packs::installed(name).hasModels;
    if (models) {
        settings_.modelPack = name;
        settings_.models3d = 0;
    }
    SDL_Log("Art pack %s selected (art%s)", name.c_str(), models ? " + 3D models" : "");
    menu_.dirty = true;
}

void DownloadPages::pageOpened(MenuPage page) {
    // The pages share one scroll_, so a position left by a longer page would otherwise carry over
    // to this one.
    scroll_ = 0;
    const bool updates = page == MenuPage::Options || page == MenuPage::Updates;
    // The setting is handed to the services instead of being tested here. Pack news is looked for
    // on more pages than program news, since those pages also show or offer packs.
    if (updates) Updates::instance().autoCheck(settings_.artPackUpdateCheck);
    if (updates || page == MenuPage::Graphics || page == MenuPage::ArtPack || page == MenuPage::Welcome)
        Packs::instance().autoCheck(settings_.artPackUpdateCheck);
}

void DownloadPages::openArtPacks(MenuPage from) {
    packsFrom_ = from;
    menu_.open(MenuPage::ArtPack);
}

// --- What is installed -------------------------------------------------------------------------------------

// Pages ask every frame; two seconds later, or after an installation, the disk is asked again.
bool DownloadPages::Remembered::fits(const std::string& wanted) const {
    // A new key, another pack generation or age makes the answer stale. One stamped at 10000 ms
    // still fits at 12000 and no longer at 12001.
    return key == wanted && generation == ArtPack::generation() && SDL_GetTicks() - at <= 2000;
}

// Stamps the key, not the answer: the caller must store a fresh answer right after this, or the
// old one would pass as current for two seconds.
void DownloadPages::Remembered::renew(const std::string& wanted) {
    key = wanted;
    generation = ArtPack::generation();
    at = SDL_GetTicks();
}

std::string DownloadPages::mainName(const Packs::Status& status) {
    return status.hasManifest ? status.manifest.name : Packs::kRedesign;
}

// The reference is to pack_, which a later call may overwrite. The pack returned can bear another
// name than the one asked for, so read its name field where that matters.
const InstalledArtPack& DownloadPages::installed(const std::string& name) {
    if (pretended_ >= 0) {
        pack_ = {};
        pack_.name = name;
        pack_.installed = pack_.hasModels = pretended_ > 0;
        if (pack_.installed) pack_.version = "0.0.1";
        // Forgets the stamp, so that the made-up pack is not taken for a disk answer once
        // pretended_ is -1 again.
        packKey_ = {};
    } else if (!packKey_.fits(name)) {
        packKey_.renew(name);
        pack_ = Packs::installed(name);
        // If neither the wanted pack nor the redesign is there, pack_ keeps the negative answer.
        // The substitute is remembered under the wanted name, so the second look at the disk is
        // spared as well.
        if (!pack_.installed && name != Packs::kRedesign)
            if (InstalledArtPack other = Packs::installed(Packs::kRedesign); other.installed)
                pack_ = std::move(other);
    }
    return pack_;
}

// Pretending covers the main pack alone; extras marked for3d count as missing either way. With
// three such extras the list has four names when pretended_ is 0 and three when it is 1.
const DownloadPages::Names& DownloadPages::missingFor3d(const Packs::Status& status) {
    const Packs::Manifest& manifest = status.manifest;
    if (pretended_ >= 0) {
        missing_.clear();
        if (pretended_ == 0) missing_.push_back(mainName(status));
        for (const Packs::Manifest& extra : manifest.extras)
            if (extra.for3d) missing_.push_back(extra.name);
        missingKey_ = {};
        return missing_;
    }
    // Name, checksum and number of extras identify the manifest, so a newly fetched one is
    // compared with the disk at once. Without a manifest the key is empty.
    const std::string key = status.hasManifest ? manifest.name + "/" + manifest.sha256 + "/" +
                                                     std::to_string(manifest.extras.size())
                                               : "";
    if (missingKey_.fits(key)) return missing_;
    missingKey_.renew(key);
    // With no manifest the extras are unknown, and the redesign pack is all that can be reported
    // as missing.
    if (status.hasManifest)
        missing_ = Packs::missingFor3d(manifest);
    else
        missing_ = Packs::installed(Packs::kRedesign).installed ? Names() : Names{Packs::kRedesign};
    return missing_;
}

bool DownloadPages::packUpdate(const Packs::Status& status) {
    return status.hasManifest && Packs::isUpdate(status.manifest, installed(mainName(status)));
}

// --- Checks, as pages show them ----------------------------------------------------------------------------

// A check that answers at once still shows for a moment, or nobody would see that there was one.
bool DownloadPages::checkingShown(bool checking, bool ended, std::uint64_t startTicks) {
    // A check begun at 5000 ms and answered at 5100 is shown as running until 5649. A startTicks
    // of 0 means there is no start to count from.
    return checking || (ended && startTicks != 0 && SDL_GetTicks() - startTicks < 650);
}

DownloadPages::Packs::Status DownloadPages::shownStatus(const Packs::Status& status) {
    using enum Packs::State;
    if (!checkingShown(status.state == Checking, status.state == Ready || status.state == CheckFailed,
                       status.checkStartTicks))
        return status;
    // Everything but the state is left at its default here, so a caller that needs the manifest or
    // the time of the check must keep the original status.
    return {.state = Checking};
}

DownloadPages::Updates::Status DownloadPages::shownStatus(const Updates::Status& status) {
    using enum Updates::State;
    if (!checkingShown(status.state == Checking, status.state == Done || status.state == Failed,
                       status.checkStartTicks))
        return status;
    return {.state = Checking};
}

std::string checkedAtText(std::time_t when) {
    // note() draws nothing for an empty text, so pages can pass this on without asking whether
    // there was a check.
    if (when <= 0) return {};
    std::tm local{};
    localtime_r(&when, &local);
    char time[16] = "";
    std::strftime(time, sizeof time, "%H:%M", &local);
    return trf("Checked at %s", time);
}

// Addresses come from strangers: nothing but a web page is opened.
void DownloadPages::openWeb(const std::string& url) {
    if (!http::urlAllowed(url)) return;
    if (!SDL_OpenURL(url.c_str())) SDL_Log("Could not open %s: %s", url.c_str(), SDL_GetError());
}

// --- Lines -------------------------------------------------------------------------------------------------

static constexpr float kLeft = 116, kWidth = 408, kValues = 226;

// As on the options page: in units of the stage, on a phone in rows as high as a finger.
SDL_FRect DownloadPages::at(float x, float y, float w, float h) const {
    // onOptions supplies x and the size; y follows the scrolled page instead. With originY_ 10 and
    // unit_ 2, y 66 lands at pixel 142.
    SDL_FRect rect = menu_.onOptions(x, 0, w, h);
    rect.y = originY_ + y * unit_;
    return rect;
}

void DownloadPages::beginPage(const char* title) {
    constexpr float kTop = 58;
    menu_.backdrop(menu_.backPicture_, 0.25f);
    const SDL_FRect panel = menu_.optionsFrame(title), one = menu_.onOptions(0, 0, 1, 1);
    unit_ = one.h;
    const SDL_FRect view{panel.x + 4 * one.w, panel.y + 2 * unit_, panel.w - 14 * one.w, panel.h - 4 * unit_};
    // The height is last frame's, as this frame's lines are not laid out yet. Subtracting kTop
    // units puts page y 58 at the top of the content: if beginScroll returns 100 and unit_ is 2,
    // originY_ is -16 and 58 maps back to 100.
    originY_ = ui_.beginScroll(view, scroll_, height_ * unit_, std::max(5 * one.w, 4.0f)) - kTop * unit_;
    lineY_ = kTop + 8;
}

void DownloadPages::endPage(MenuPage back) {
    // The 58 must match kTop in beginPage. A lineY_ of 358 gives a height of 300 units, wherever
    // the page is scrolled to.
    height_ = (at(0, lineY_, 0, 0).y - at(0, 58, 0, 0).y) / unit_;
    ui_.scrollContent = height_ * unit_;
    ui_.endScroll();
    if (menu_.optionsBack()) menu_.open(back);
}

void DownloadPages::heading(const std::string& text, Colour colour, float scale, float gap) {
    const SDL_FRect place = at(kLeft, lineY_, kWidth, 0);
    // The former setting is put back after drawing, so a heading does not turn the following lines
    // bold.
    const bool bold = std::exchange(ui_.bold, true);
    ui_.text(text, place.x, place.y, colour, scale);
    ui_.bold = bold;
    lineY_ += unitsHigh(scale) + gap;
}

void DownloadPages::row(const char* label, const std::string& value, Colour colour) {
    const SDL_FRect place = at(kLeft, lineY_, 0, 0);
    ui_.text(tr(label), place.x, place.y, theme::kDim, base());
    ui_.text(value, at(kValues, 0, 0, 0).x, place.y, colour, base());
    lineY_ += unitsHigh(base()) + 4;
}

// Cut with an ellipsis, not wrapped. The text is drawn at body() size but the step down is that of
// base().
void DownloadPages::line(const std::string& text, Colour colour, float gap) {
    const SDL_FRect place = at(kLeft, lineY_, kWidth, 0);
    ui_.text(ui_.ellipsize(text, place.w, body()), place.x, place.y, colour, body());
    lineY_ += unitsHigh(base()) + gap;
}

void DownloadPages::note(const std::string& text) {
    if (text.empty()) return;
    const SDL_FRect place = at(kLeft, lineY_, 0, 0);
    ui_.text(text, place.x, place.y, theme::kDim, 0.95f * body());
    lineY_ += unitsHigh(0.95f * body()) + 4;
}

// The height that wrapped reports is added even when draw is false, which lets a page keep room
// for a hidden text.
void DownloadPages::paragraph(const std::string& text, Colour colour, float gap, bool draw) {
    const SDL_FRect room = at(kLeft, lineY_, kWidth, 1000);
    lineY_ += ui_.wrapped(text, room, colour, body(), 0, draw).height / unit_ + gap;
}

std::string DownloadPages::folder(const std::string& path) {
    // This is the scale footer() draws with; measuring at another one would fold the path at the
    // wrong width.
    const float width = at(0, 0, kWidth, 0).w, scale = 0.95f * body();
    const std::string name = uiUtf8(path);
    return ui_.textWidth(name, scale) > width ? "\n" + ui_.foldPath(name, width, scale) : name;
}

void DownloadPages::footer(const std::string& text, Colour colour) {
    lineY_ += ui_.wrapped(text, at(kLeft, lineY_, kWidth, 1000), colour, 0.95f * body()).height / unit_ + 2;
}

// Leaves lineY_ alone so that several buttons can stand side by side. The caller moves down past
// the 24 units afterwards.
bool DownloadPages::button(float x, float w, const std::string& label, ButtonStyle style, bool enabled) {
    return ui_.button(at(x, lineY_, w, 24), label, style, enabled);
}

// Eight dots in a ring; the brightest goes round with the clock.
void DownloadPages::spinner(float x, float y) {
    SDL_FRect box = at(x, y, 14, 14);
    // A unit's width and height can differ in pixels; a square box keeps the ring round.
    box.h = box.w;
    const float dot = std::max(0.2f * box.w, 2.0f), radius = 0.38f * box.w;
    const std::uint64_t step = SDL_GetTicks() / 100;
    for (std::uint64_t i = 0; i < 8; ++i) {
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 4;
        // Counts how far a dot is behind the brightest. At step 10 dot 2 gets 0, dot 1 gets 1 and
        // dot 3 gets 7, so alpha runs from 255 down to 59 and a round takes 800 ms.
        const int faded = static_cast<int>((step + 8 - i) % 8);
        ui_.fill({box.x + (box.w - dot) / 2 + radius * std::sin(angle),
                  box.y + (box.h - dot) / 2 - radius * std::cos(angle), dot, dot},
                 render::withAlpha(theme::kTitle, 255 - 28 * faded));
    }
}

void DownloadPages::checkingRow() {
    spinner(kLeft, lineY_);
    const SDL_FRect place = at(kLeft + 20, lineY_, 0, 0);
    ui_.text(tr("Checking for the latest version..."), place.x, place.y, theme::kDim, body());
    lineY_ += unitsHigh(base()) + 8;
    // Disabled, so its result is ignored. It holds the place of the real button, and lineY_ stays
    // at its top for the caller to step over.
    button(kLeft, 110, tr("Check now"), ButtonStyle::Normal, false);
}

void DownloadPages::automaticChecksRow() {
    ui_.toggle(at(kLeft, lineY_, kWidth, 20), tr("Check for updates when Options opens"),
               settings_.artPackUpdateCheck);
    lineY_ += 26;
}

} // namespace vyr::platform
