// What art there is to download, what is installed of it, and how a download gets on.
#include "platform/downloads/addresses.h"
#include "platform/downloads/http.h"
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/imports.h"
#include "render/sprites/art_pack.h"

#include <algorithm>
#include <format>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;
using State = ArtPackDownloader::State;

namespace {

// Draws the art pack page: what is installed, what is the latest, one area for the current action,
// and a row for each extra. The parts share lineY_, which each moves down, so their order in the
// code is their order on the screen. The downloader's state decides whether the action area shows
// a check, a progress bar, or the last outcome with buttons. Buttons call the shared downloader,
// and the page reads the result from a new status on a later call.
std::string licenceLabel(const std::string& id) {
    static constexpr std::pair<std::string_view, const char*> kLabels[]{
        {"cc-by-nc-sa-4.0", "CC BY-NC-SA 4.0"},
        {"cc-by-sa-4.0", "CC BY-SA 4.0"},
        {"gpl-3.0-or-later", "GPL-3.0-or-later"},
        {"cc0-1.0", "CC0"}};
    // Compares only the ids of the pairs. An id that isn't in the table is shown as it stands.
    const auto* found = std::ranges::find(kLabels, id, &std::pair<std::string_view, const char*>::first);
    return found != std::end(kLabels) ? found->second : id;
}

std::string sizeAndLicence(const ArtPackDownloader::Manifest& item) {
    return shownBytes(item.size) + (item.licence.empty() ? "" : ", " + licenceLabel(item.licence));
}

// How to mend a pack that was unpacked by hand into the wrong place.
std::string repairHint(const InstalledArtPack& pack) {
    const std::string folder = uiUtf8(pack.layoutProblemFolder);
    // Two cases need different advice: files that lie loose need a folder around them, while a
    // folder that lacks its content needs the zip extracted again.
    if (pack.layoutFilesLoose)
        return trf("The files of \"%s\" lie directly in %s. Create a folder named \"%s\" there and move them "
                   "into it (the zip contains that folder: extract it with its folder).",
                   pack.name.c_str(), folder.c_str(), pack.name.c_str());
    return trf("The folder %s has no %s: the zip was not extracted completely, or into the wrong place.",
               folder.c_str(), pack.name == ArtPackDownloader::kRedesign ? "pack.ini" : tr("pack content"));
}

// Which of several packs is being worked on.
std::string progressPrefix(const ArtPackDownloader::Status& status) {
    if (status.currentTitle.empty()) return {};
    // With several packs the prefix counts them, as in "[2/3] Title - ". A single extra gets just
    // its title, and the main pack gets nothing, because the page's heading already names it.
    if (status.itemCount > 1)
        return std::format("[{}/{}] {} - ", status.itemIndex, status.itemCount, status.currentTitle);
    const bool mainPack = status.hasManifest && status.currentName == status.manifest.name;
    return mainPack ? "" : status.currentTitle + " - ";
}

bool holdsVoices(const ArtPackDownloader::Status& status) {
    return std::ranges::any_of(status.installedNames, [&](const std::string& name) {
        // An installed name may have no entry in the manifest, in which case item is null and the
        // name is passed over.
        const ArtPackDownloader::Manifest* item = status.manifest.item(name);
        return item && item->install == formats::kInstallVoices;
    });
}

// The page address comes from the downloaded manifest, so it is used only if urlAllowed accepts
// it; otherwise the built-in release page takes its place.
std::string downloadPage(const ArtPackDownloader::Status& status) {
    return http::urlAllowed(status.manifest.page) ? status.manifest.page : addresses::kReleasePage;
}

} // namespace

void DownloadPages::artPackPage() {
    // Everything on the page is drawn from shownStatus, which may differ from the real one; only
    // the time of the last check is read from now.
    const Packs::Status now = Packs::instance().status(), status = shownStatus(now);
    const Packs::Manifest& manifest = status.manifest;
    const InstalledArtPack pack = installed(mainName(status));
    const bool update = status.hasManifest && Packs::isUpdate(manifest, pack);

    beginPage(tr("Art pack"));
    heading(status.hasManifest ? tr(manifest.title.c_str()) : tr("Corvane redesign pack"), theme::kTitle,
            base() + 0.5f, 6);
    paragraph(
        tr("Redesigned sprites for the Enhanced graphics and 3D models for the 3D mode, made for Corvane. "
           "Optional: the game works without it, with the original art."),
        theme::kText, 8);
    row("Installed",
        !pack.installed        ? tr("not installed")
        : pack.version.empty() ? tr("yes (version unknown)")
                               : "v" + pack.version,
        pack.installed ? theme::kText : theme::kDim);
    if (!pack.installed && !pack.layoutProblemFolder.empty()) paragraph(repairHint(pack), 0xff6ebee6, 6);
    row("Latest",
        status.hasManifest                   ? "v" + manifest.version + ", " + sizeAndLicence(manifest)
        : status.state == State::Checking    ? tr("checking...")
        : status.state == State::CheckFailed ? tr("could not check")
                                             : tr("not checked"),
        update ? kGood : theme::kText);
    lineY_ += 8;

    packAction(status, pack, update, checkedAtText(now.lastCheckTime));
    lineY_ += 32;
    // The extras have to be drawn before the footer, because they return the text for the row
    // under the pointer and the footer shows it in place of the source and folder.
    const std::string hovered = extras(status);
    automaticChecksRow();

    std::string words = hovered;
    if (hovered.empty()) {
        const std::string url = Packs::instance().manifestUrl();
        // The source is named only if isChosen accepts its address; the folder is shown either
        // way.
        if (addresses::isChosen(url)) words = tr("Downloaded from") + (" " + addresses::hostOf(url)) + ". ";
        words += trf("%s: %s", tr("Installed in"), folder(render::ArtPack::userDir()).c_str());
    }
    footer(words, hovered.empty() ? theme::kDim : theme::kText);
    endPage(packsFrom_);
}

void DownloadPages::packAction(const Packs::Status& status, const InstalledArtPack& pack, bool update,
                               const std::string& checkedAt) {
    // This goes before the state: without HTTP no button in the game could fetch anything, so only
    // the way to do it by hand is offered.
    if (status.httpUnavailable) {
        paragraph(trs("Downloading in the game is not available here (%s). Download the zip from the release "
                      "page and unpack it into the folder below.",
                      trMessage(status.message)),
                  theme::kBad, 6);
        const std::string page = downloadPage(status);
        if (button(116, 200, tr("Open download page"), ButtonStyle::Emphasised, addresses::isChosen(page)))
            openWeb(page);
        return;
    }
    // A check or a running download takes the whole area and returns here. The other states go on
    // to the outcome and the buttons.
    switch (status.state) {
    case State::Checking: return checkingRow();
    case State::Downloading:
    case State::Verifying:
    case State::Installing: return progress(status);
    default: break;
    }
    outcome(status, pack, update);
    if (status.state == State::Ready || status.state == State::CheckFailed) note(checkedAt);
    packButtons(status, pack, update);
}

void DownloadPages::progress(const Packs::Status& status) {
    // Divides as double, since a float can't hold large byte counts exactly. An unknown total
    // gives an empty bar, and the cap keeps the bar inside its frame. 150 of 600 MB gives 0.25, or
    // 102 of the 408 units.
    const float part = status.total == 0 ? 0
                                         : std::min(static_cast<float>(static_cast<double>(status.done) /
                                                                       static_cast<double>(status.total)),
                                                    1.0f);
    ui_.fill(at(116, lineY_, 408, 14), 0xff05080c);
    ui_.fill(at(116, lineY_, 408 * part, 14), theme::kAccent);
    ui_.outline(at(116, lineY_, 408, 14), theme::kEdge, unit_);
    lineY_ += 20;
    std::string text = progressPrefix(status);
    if (status.state == State::Verifying) {
        text += tr("Checking the download...");
    } else if (status.state == State::Installing) {
        text += tr("Installing...");
    } else {
        text +=
            trf("Downloading: %s of %s", shownBytes(status.done).c_str(), shownBytes(status.total).c_str());
        // A rate of 1 byte per second or less is left out. 2,500,000 bytes per second shows as 2.5
        // MB/s.
        if (status.bytesPerSecond > 1) text += "  (" + trf("%.1f MB/s", status.bytesPerSecond / 1e6) + ")";
    }
    line(text, theme::kText, 8);
    if (button(116, 130, tr("Cancel"))) Packs::instance().cancel();
}

// One or two lines on how the last thing ended.
void DownloadPages::outcome(const Packs::Status& status, const InstalledArtPack& pack, bool update) {
    switch (status.state) {
    case State::Idle:
    case State::Ready:
        // Being up to date can be said only when both versions are known. Without a manifest or an
        // installed version nothing is said.
        if (pack.installed && !pack.version.empty() && status.hasManifest && !update)
            line(tr("Up to date."), kGood);
        break;
    case State::Done: {
        // An empty list of names counts as the main pack. Extras on their own get the short text,
        // since the longer ones speak of the redesigned art being selected.
        const bool mainPack = status.installedNames.empty() ||
                              std::ranges::contains(status.installedNames, status.manifest.name);
        std::string text = !mainPack ? tr("Installed.")
                           : installed(settings_.artPack).hasModels
                               ? tr("Installed. The redesigned art and the 3D models are selected (Options > "
                                    "Graphics).")
                               : tr("Installed. The redesigned art is selected (Options > Graphics).");
        if (holdsVoices(status))
            text += std::string(" ") + tr("Russian AI voices: Options > Language > Русский (AI).");
        paragraph(text, kGood, 6);
        break;
    }
    case State::Cancelled:
        line(tr("Download cancelled - Download continues where it stopped."), theme::kDim, 6);
        break;
    // packAction returns earlier for a check or a download under way, so what arrives here is a
    // failure, and Failed is told apart from a failed check by its first words.
    default:
        paragraph(trf("%s: %s",
                      tr(status.state == State::Failed ? "Download failed"
                                                       : "Could not check for the latest version"),
                      trMessage(status.message).c_str()),
                  theme::kBad, 2);
    }
}

void DownloadPages::packButtons(const Packs::Status& status, const InstalledArtPack& pack, bool update) {
    Packs& packs = Packs::instance();
    const bool failed = status.state == State::Failed, busy = packs.busy();
    // A pack without a version doesn't count as current, so the download stays on offer for it.
    const bool current = pack.installed && !pack.version.empty() && !update;
    float x = 116;
    if (!current || failed || status.state == State::Cancelled) {
        // A failure comes before an update: after a failed update the button says Retry.
        std::string label = tr(failed ? "Retry" : update ? "Update" : "Download");
        if (status.hasManifest) label += " (" + shownBytes(status.manifest.size) + ")";
        if (button(x, 170, label, ButtonStyle::Emphasised, !busy)) packs.download();
        // The first button's left edge of 116, its width of 170 and a gap of 6 give 292. Without
        // that button the next one takes its place at 116.
        x = 292;
    }
    const bool checkFailed = status.state == State::CheckFailed;
    if (button(x, 110, tr(checkFailed ? "Retry" : "Check now"), ButtonStyle::Normal, !busy)) packs.check();
    if (!failed && !checkFailed) return;
    const std::string page = downloadPage(status);
    // Stands 6 units after the button of 110 and ends at 524 at the latest, the right edge of the
    // progress bar. With x at 292 there are 116 units left; with x at 116 the limit of 200
    // applies.
    if (button(x + 116, std::min(408 - x, 200.0f), tr("Open download page"), ButtonStyle::Normal,
               addresses::isChosen(page)))
        openWeb(page);
}

// --- Extras ------------------------------------------------------------------------------------------------

std::string DownloadPages::extras(const Packs::Status& status) {
    const std::vector<Packs::Manifest>& all = status.manifest.extras;
    if (all.empty() || status.httpUnavailable) return {};
    const Names missing = missingFor3d(status);
    const bool allFor3d = std::ranges::all_of(all, &Packs::Manifest::for3d);
    // The button for all extras stands beside the heading, so the starting height is kept and the
    // first row is placed 20 below it, however far the heading moved lineY_.
    const float top = lineY_;
    heading(tr(allFor3d ? "Extras for 3D (Reimagined)" : "Extras"), theme::kAccent, body(), 0);
    if (!missing.empty() &&
        ui_.button(at(354, top - 2, 170, 18),
                   tr("Get all for 3D") + (" (" + shownBytes(Packs::sizeOf(status.manifest, missing)) + ")"),
                   ButtonStyle::Emphasised, true, 0.85f, "traffic")) // "Download" of a small one was here
        Packs::instance().download({Packs::kAllFor3d});
    lineY_ = top + 20;
    std::string hovered;
    // Goes through the list twice, so extras for 3D come first and each group keeps the manifest's
    // order. Four or more extras get rows of 18 units instead of 20 to save space.
    for (const bool for3d : {true, false})
        for (const Packs::Manifest& extra : all)
            if (extra.for3d == for3d)
                if (std::string text = extraRow(extra, status, all.size() < 4 ? 20 : 18); !text.empty())
                    hovered = std::move(text);
    lineY_ += 4;
    return hovered;
}

// Returns what to say about it while the pointer is on it.
std::string DownloadPages::extraRow(const Packs::Manifest& extra, const Packs::Status& status, float height) {
    // While pretended_ is set, the real folder isn't looked at and a default InstalledArtPack
    // stands in for it.
    const InstalledArtPack pack = pretended_ >= 0 ? InstalledArtPack() : Packs::installed(extra);
    const bool update = Packs::isUpdate(extra, pack);
    // Being busy isn't enough: the name has to match too, so only the row of the pack in progress
    // says that it is downloading.
    const bool runs = Packs::instance().busy() && status.currentName == extra.name;
    // On a phone the text is centred against the button, which is 2 units lower than the row;
    // elsewhere it sits at a fixed 2 units down.
    const float down = menu_.phoneUi() ? (height - 2 - unitsHigh(body())) / 2 : 2;
    // The columns are title from 116 to 334, state from 338 to 436 and button from 440 to 524. A
    // wider title or state has to be shortened or it runs into the next one.
    const SDL_FRect left = at(116, lineY_ + down, 218, 0), right = at(338, lineY_ + down, 0, 0);
    const std::string title = tr(extra.title.c_str()) + (", " + sizeAndLicence(extra));
    ui_.text(ui_.ellipsize(title, left.w, body()), left.x, left.y, theme::kText, body());
    const std::string state = runs                   ? tr("downloading...")
                              : update               ? trs("update %s available", "v" + extra.version)
                              : !pack.installed      ? tr("not installed")
                              : pack.version.empty() ? tr("installed")
                                                     : "v" + pack.version;
    ui_.text(ui_.ellipsize(state, at(0, 0, 98, 0).w, body()), right.x, right.y,
             pack.installed && !update ? kGood : theme::kDim, body());
    if (!runs && (!pack.installed || update) &&
        ui_.button(at(440, lineY_, 84, height - 2), tr(update ? "Update" : "Download"), ButtonStyle::Normal,
                   true, 0.85f, extra.name)) // another one's was here
        Packs::instance().download({extra.name});
    // The area stops at 434, before the button, and must be tested before lineY_ moves on to the
    // next row.
    const bool hovered = ui_.hovered(at(116, lineY_, 318, height));
    lineY_ += height;
    if (!hovered) return {};
    // Advice on a badly unpacked extra matters more than its description, so it is shown instead.
    if (!pack.installed && !pack.layoutProblemFolder.empty()) return repairHint(pack);
    return extra.description.empty() ? "" : tr(extra.description.c_str());
}

} // namespace vyr::platform
