// Whether there is a newer release of the program, and where.
#include "platform/base/user_folders.h"
#include "platform/downloads/addresses.h"
#include "platform/downloads/version.h"
#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/imports.h"

#include <algorithm>

namespace vyr::platform {

using render::tr;
using render::trf;
using State = AppUpdateChecker::State;

namespace {

// The match is exact and in lower case; a system that is not listed is shown as a question mark.
std::string systemName(const std::string& os) {
    static constexpr std::pair<std::string_view, const char*> kNames[]{{"macos", "macOS"},
                                                                       {"windows", "Windows"},
                                                                       {"linux", "Linux"},
                                                                       {"android", "Android"},
                                                                       {"ios", "iOS / iPadOS"}};
    const auto* found = std::ranges::find(kNames, os, &std::pair<std::string_view, const char*>::first);
    return found != std::end(kNames) ? found->second : "?";
}

} // namespace

// One line has room for one message, so the order is a ranking: a running check, a newer program,
// a newer art pack, a failed check. A known pack update therefore hides a failed program check. If
// none applies, it says up to date when a release is known and otherwise gives this program's
// version.
std::string DownloadPages::updatesLabel() {
    const Updates::Status status = shownStatus(Updates::instance().status());
    std::string value;
    if (status.state == State::Checking)
        value = tr("checking...");
    else if (status.hasRelease && status.newer)
        value = trs("Corvane %s available", "v" + status.release.version);
    else if (packUpdate(Packs::instance().status()))
        value = tr("art pack update available");
    else if (status.state == State::Failed)
        value = tr("could not check");
    else
        value = status.hasRelease ? tr("up to date") : std::string("v") + appVersion();
    return trf("%s: %s", tr("Updates"), value.c_str());
}

void DownloadPages::updatesPage() {
    Updates& updates = Updates::instance();
    // Both are needed: while a check is shown as running, the status for display has lost
    // everything but its state, so the time of the check is read from now.
    const Updates::Status now = updates.status(), status = shownStatus(now);
    const formats::PlatformId platform = formats::currentPlatform();
    const std::string checkedAt = checkedAtText(now.lastCheckTime);

    beginPage(tr("Updates"));
    heading("Corvane", theme::kTitle, base() + 0.5f, 6);
    row("This version",
        std::string("v") + appVersion() + "  (" + systemName(platform.os) +
            (platform.arch.empty() ? "" : " " + platform.arch) + ")",
        theme::kText);
    // Stands only while no release is known; a known one replaces it below, even after a failed
    // check.
    std::string latest = tr(status.state == State::Checking ? "checking..."
                            : status.state == State::Failed ? "could not check"
                                                            : "not checked");
    if (status.hasRelease) {
        latest = "v" + status.release.version;
        // The first ten characters of an ISO 8601 time are its date. A shorter text is left out,
        // since it cannot hold one.
        if (status.release.publishedAt.size() >= 10)
            latest += ", " + status.release.publishedAt.substr(0, 10);
    }
    row("Latest", latest, status.hasRelease && status.newer ? kGood : theme::kText);
    lineY_ += 6;

    // Where the check button goes. Beside a new release it moves to 408, behind Download (116 to
    // 266) and Release notes (272 to 402), with gaps of 6.
    float x = 116;
    if (status.state == State::Checking) {
        checkingRow();
    } else {
        // Failure is tested before the release, so after a failed check the error and Retry appear
        // even if a newer release is known.
        if (status.state == State::Failed) {
            paragraph(trf("%s: %s", tr("Could not check for the latest version"),
                          trMessage(status.message).c_str()),
                      theme::kBad, 2);
            note(checkedAt);
        } else if (status.hasRelease && status.newer) {
            newRelease(status);
            note(checkedAt);
            // A negative assetIndex means that no file was picked from the release. The button
            // then stays but names no size, and the index must not be used.
            const std::string size =
                status.assetIndex >= 0
                    ? " (" +
                          shownBytes(
                              status.release.assets[static_cast<std::size_t>(status.assetIndex)].size) +
                          ")"
                    : "";
            if (button(116, 150, tr("Download") + size, ButtonStyle::Emphasised))
                openWeb(Updates::downloadUrl(status));
            if (button(272, 130, tr("Release notes"))) openWeb(Updates::releasePage(status));
            x = 408;
        } else if (status.hasRelease) {
            line(tr("Up to date."), kGood);
            note(checkedAt);
        } else { // its room stays when they are on, so that the switch below does not move when pressed
            paragraph(
                trs("Automatic checks are off. Check now looks once (%s).", addresses::hostOf(updates.url())),
                theme::kDim, 6, !settings_.artPackUpdateCheck);
        }
        const bool failed = status.state == State::Failed;
        // One press asks both services, because the page reports on the art pack as well.
        if (button(x, 110, tr(failed ? "Retry" : "Check now"), ButtonStyle::Normal, !updates.busy())) {
            updates.check();
            Packs::instance().check();
        }
        // The test of failed comes first in the condition below, so this second button is not even
        // drawn otherwise. It starts 116 further on: 110 for Retry and a gap of 6.
        const std::string page = Updates::releasePage(status);
        if (failed &&
            button(x + 116, 180, tr("Open download page"), ButtonStyle::Normal, addresses::isChosen(page)))
            openWeb(page);
    }
    // Steps over the button row, 24 high plus 10 of space. It serves the disabled button of
    // checkingRow too, so what follows is equally far below the buttons in both cases.
    lineY_ += 34;

    packRow();
    automaticChecksRow();
    // A long path comes back from folder with a line break in front and so starts below the label.
    footer(trf("%s: %s", tr("App data folder"), folder(prefPath()).c_str()), theme::kDim);
    endPage(MenuPage::Options);
}

// Draws the text alone and expects a status with a release; the caller adds the time and the
// buttons. On iOS the advice differs, as the app is not replaced by a downloaded file there.
void DownloadPages::newRelease(const Updates::Status& status) {
    heading(trs("Corvane %s is available.", "v" + status.release.version), kGood, base(), 4);
    paragraph(
        tr(formats::currentPlatform().os == "ios"
               ? "Install it the same way as this app (see the release page)."
               : "Download it and replace this app. Game data, settings, saves and art packs stay in the app "
                 "data folder: nothing has to be downloaded or imported again."),
        theme::kText, 2);
}

void DownloadPages::packRow() {
    ui_.fill(at(116, lineY_, 408, 1), theme::kEdge);
    lineY_ += 8;
    const Packs::Status now = Packs::instance().status();
    // The shown status serves only to tell whether a check is running. The update is judged from
    // now, which still has its manifest.
    const bool checking = shownStatus(now).state == Packs::State::Checking, update = packUpdate(now);
    if (checking) spinner(116, lineY_ + 4);
    // Moves 20 units aside for the spinner, which is 14 wide. The label is then cut to what is
    // left before the button at 404: 268 units instead of 288.
    const SDL_FRect text = at(checking ? 136 : 116, lineY_ + 4, 0, 0);
    const SDL_FRect show = at(404, lineY_, 120, 22);
    const std::string label = checking ? trf("%s: %s", tr("Art pack"), tr("checking...")) : artPackLabel();
    ui_.text(ui_.ellipsize(label, show.x - text.x, base()), text.x, text.y,
             update && !checking ? kGood : theme::kText, base());
    if (ui_.button(show, tr(update ? "Update" : "Show") + std::string("  >")))
        openArtPacks(MenuPage::Updates);
    lineY_ += 26;
    // Left out during a check, when the time would be that of an earlier one.
    if (!checking) note(checkedAtText(now.lastCheckTime));
    lineY_ += 4;
}

} // namespace vyr::platform
