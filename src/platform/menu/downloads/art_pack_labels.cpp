// The art pack in small, on other pages.
#include "platform/menu/downloads/download_pages.h"

#include <algorithm>

namespace vyr::platform {

using render::tr;
using render::trf;
using State = ArtPackDownloader::State;

// Puts the state of the art pack into a few words, sizes and a small banner for other pages. Each
// method takes its own status from the shared downloader, so two calls in a row may see different
// states. The offer asks offerWanted first, then draws itself, and its buttons start a download,
// open the art pack page or put the offer off.
bool DownloadPages::downloadRuns() const {
    const State state = Packs::instance().status().state;
    return state == State::Downloading || state == State::Verifying || state == State::Installing;
}

// A download or installation in progress goes before an available update, and that before the
// installed version. With 150 of 600 bytes done it shows 25%; while the total is still 0 the
// percentage would divide by zero, so the later cases decide.
std::string DownloadPages::artPackLabel() {
    const Packs::Status status = Packs::instance().status();
    const InstalledArtPack& pack = installed(mainName(status));
    std::string value;
    if (status.state == State::Downloading && status.total != 0)
        value = trf("downloading %d%%", static_cast<int>(status.done * 100 / status.total));
    else if (status.state == State::Verifying || status.state == State::Installing)
        value = tr("installing...");
    else if (packUpdate(status))
        value = trs("update %s available", "v" + status.manifest.version);
    else if (pack.installed)
        value = pack.version.empty() ? tr("installed") : "v" + pack.version;
    else
        value = tr("not installed");
    return trf("%s: %s", tr("Art pack"), value.c_str());
}

bool DownloadPages::mainPackInstalled() {
    return installed(mainName(Packs::instance().status())).installed;
}
// A pretended_ of 0 or more overrides the real answer: 0 means not installed, anything above means
// installed.
bool DownloadPages::modelsInstalled() {
    return pretended_ >= 0 ? pretended_ > 0 : Settings::modelPackInstalled();
}

std::string DownloadPages::downloadSize(bool for3d) {
    const Packs::Status status = Packs::instance().status();
    if (!status.hasManifest) return tr("about 600 MB");
    if (!for3d) return shownBytes(status.manifest.size);
    Names names = missingFor3d(status);
    // The main pack is counted too, and added only when it isn't among the missing ones, so its
    // size doesn't go in twice.
    if (!std::ranges::contains(names, status.manifest.name)) names.push_back(status.manifest.name);
    return shownBytes(Packs::sizeOf(status.manifest, names));
}

bool DownloadPages::offerWanted(bool for3d) {
    const Packs::Status status = Packs::instance().status();
    // A finished download or a click on Later hides the offer, whatever is still missing.
    if (offerDismissed_ || status.state == State::Done) return false;
    if (!installed(mainName(status)).installed) return true;
    // With the main pack in place, only missing 3D extras are worth an offer, and they are known
    // only once there is a manifest.
    return for3d && status.hasManifest && !missingFor3d(status).empty();
}

// Returns the height used in stage units, so the caller can move down what follows: 0 if nothing
// was drawn, otherwise 46, the box of 40 and a gap of 6.
float DownloadPages::offer(float x, float y, float w, bool for3d) {
    if (!offerWanted(for3d)) return 0;
    Packs& packs = Packs::instance();
    const Packs::Status status = packs.status();
    const bool extrasOnly = installed(mainName(status)).installed;
    const Names missing = for3d ? missingFor3d(status) : Names();
    std::string extras;
    for (const Packs::Manifest& extra : status.manifest.extras)
        if (std::ranges::contains(missing, extra.name))
            extras += std::string(extras.empty() ? "" : ", ") + tr(extra.title.c_str());

    std::string title = tr(extrasOnly ? "3D Reimagined extras" : "Corvane 3D art pack");
    if (status.hasManifest)
        title += ", " + shownBytes(for3d ? Packs::sizeOf(status.manifest, missing) : status.manifest.size);
    // A check for a new version may count as busy as well, but it must not be announced as a
    // download.
    const bool busy = packs.busy() && status.state != State::Checking;
    std::string detail = extrasOnly ? extras : tr("Redesigned 3D models and sprites");
    if (!extrasOnly && !extras.empty()) detail += ", " + extras;
    if (busy) detail = tr("Downloading...");

    const float scale = 0.9f * base();
    const auto at = [this](float left, float top, float width, float height) {
        return menu_.onStage(left, top, width, height);
    };
    ui_.fill(at(x, y, w, 40), 0xc814283c);
    ui_.outline(at(x, y, w, 40), theme::kAccent);
    const SDL_FRect first = at(x + 6, y + 4, w - 190, 0), second = at(x + 6, y + 21, w - 190, 0);
    // The old bold setting is kept and put back, so that the detail line and later text aren't
    // affected.
    const bool bold = std::exchange(ui_.bold, true);
    ui_.text(ui_.ellipsize(title, first.w, scale), first.x, first.y, theme::kTitle, scale);
    ui_.bold = bold;
    const float small = ui_.scaleWithin(detail, second.w, 0.9f * scale);
    ui_.text(ui_.ellipsize(detail, second.w, small), second.x, second.y, theme::kDim, small);
    if (ui_.button(at(x + w - 180, y + 9, 84, 22), tr(busy ? "Show" : "Download"), ButtonStyle::Emphasised)) {
        // While something runs the button says Show and only opens the page; otherwise it starts
        // the download first.
        if (!busy) packs.download({for3d ? Packs::kAllFor3d : Packs::kMainPack});
        openArtPacks(MenuPage::Graphics);
    }
    if (ui_.button(at(x + w - 90, y + 9, 84, 22), tr("Later"))) offerDismissed_ = true;
    return 46;
}

} // namespace vyr::platform
