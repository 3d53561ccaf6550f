// The lobby: whether everybody has the files of the chosen game, and how the missing ones get to a player.
#include "net/clock.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/lobby_pages.h"
#include "platform/multiplayer/net_text.h"

#include <algorithm>

namespace vyr::platform {

using net::FilesState;
using net::LobbyMode;
using render::tr;
using render::trf;

// The fraction is clamped, so the filled part never leaves the frame: 0.25 of a bar 40 wide fills
// 10. The outline is drawn last to stay on top of the fill.
void LobbyPages::progressBar(const SDL_FRect& rect, float fraction, Colour done) {
    ui_.fill(rect, render::rgba(0, 0, 0, 170));
    ui_.fill({rect.x, rect.y, rect.w * std::clamp(fraction, 0.0f, 1.0f), rect.h}, done);
    ui_.outline(rect, render::rgba(0, 0, 0, 230));
}

// Draws either a bar with the percentage or one word for the state of the files. seatRow calls it
// for people only, when the game has a content hash and is not a resumed one.
void LobbyPages::filesCell(const View& view, int index, float y) {
    // The state of the files is the index, so the order must follow FilesState.
    constexpr const char* kTexts[]{"...", "OK", "Missing", "Different"};
    const net::LobbyPlayer& row = view.state.rows[index];
    bool arriving = row.transferState == TransferStatus::Getting;
    int percent = row.transferPercent;
    if (index == view.me && connect_->files && !view.hosts) { // newer than what the host has heard
        arriving = connect_->files->transfer.stage == TransferStatus::Getting;
        percent = static_cast<int>(connect_->files->transfer.fraction * 100);
    }
    // Once the files are the same the word is shown, even if the last report still speaks of a
    // transfer.
    if (arriving && row.files != FilesState::Same) {
        const SDL_FRect bar = at(96, y + 3, 40, 11);
        percent = std::clamp(percent, 0, 100);
        progressBar(bar, static_cast<float>(percent) / 100, render::rgba(150, 92, 30)); // words stand on it
        ui_.text(std::to_string(percent) + "%", bar.x + bar.w / 2,
                 bar.y + (bar.h - ui_.textHeight(view.scale)) / 2, theme::kText, view.scale, Align::Centre);
        return;
    }
    const SDL_FRect place = at(136, y, 54, 16);
    const Colour colour = row.files == FilesState::Checking ? theme::kDim
                          : row.files == FilesState::Same   ? render::rgba(140, 220, 120)
                                                            : theme::kBad;
    const char* text = kTexts[static_cast<int>(row.files)]; // OK is said everywhere; its row is the button
    ui_.text(ui_.ellipsize(row.files == FilesState::Same ? text : tr(text), place.w, view.scale), place.x,
             place.y + (place.h - ui_.textHeight(view.scale)) / 2, colour, view.scale, Align::Right);
}

// Why this player cannot play yet, and what the host can do about it.
void LobbyPages::filesPanel(const View& view) {
    const net::LobbySettings& settings = view.state.settings;
    // The panel is for a joined player with a seat, in a new game whose files can be compared. A
    // negative view.me has to be ruled out here, because it is an index a few lines below.
    if (view.hosts || view.me < 0 || settings.savedGame != 0 || settings.contentHash == 0 || !connect_->files)
        return;
    FileExchange& exchange = *connect_->files;
    const TransferStatus& transfer = exchange.transfer;
    const FilesState files = view.state.rows[view.me].files;
    // Matching files normally need no panel, but a transfer that still runs keeps its progress in
    // view.
    if (files == FilesState::Checking ||
        (files == FilesState::Same && transfer.stage != TransferStatus::Getting))
        return;
    const float s = view.scale, t = menu_.bodyScale_;
    const bool mission = settings.mode == LobbyMode::CoopMission;
    // Divides by 1048576, so 5242880 bytes are shown as 5.0 MB.
    const auto megabytes = [](std::uint64_t bytes) { return static_cast<double>(bytes) / (1 << 20); };
    const auto problem = [&](const char* words) {
        ui_.wrapped(tr(words), at(26, 196, 388, 26), theme::kBad, t);
    };

    // The stage of the transfer is looked at before the host's offer, so files that are arriving
    // or being checked are reported whatever the offer says.
    if (transfer.stage == TransferStatus::Received) {
        ui_.wrapped(tr("Files received. Checking them..."), at(26, 190, 388, 32), theme::kDim, t);
    } else if (transfer.stage == TransferStatus::Getting) {
        progressBar(at(26, 192, 388, 10), transfer.fraction);
        // The total is 0 until the host's file list has come, so there are no amounts to show
        // before that.
        const std::string line = transfer.totalBytes == 0
                                     ? tr("Getting the file list from the host...")
                                     : trf("Getting the files from the host: %d%% (%.1f of %.1f MB)",
                                           static_cast<int>(transfer.fraction * 100),
                                           megabytes(transfer.receivedBytes), megabytes(transfer.totalBytes));
        const SDL_FRect place = at(26, 206, 388, 0);
        ui_.text(ui_.ellipsize(line, place.w, s), place.x, place.y, theme::kText, s);
    } else if (transfer.stage == TransferStatus::NoGameData || settings.filesOffer == 0) {
        // Two cases meet here: the exchange reports that game data is lacking, or the host offers
        // no files. There is no button, as a transfer cannot help.
        problem("Missing original game data: install the game data");
    } else if (settings.filesOffer == 1) {
        // A failed transfer stays in this branch, so the reason takes the place of the size and
        // the same button offers another try.
        const bool failed = transfer.stage == TransferStatus::Failed;
        const std::string words =
            failed ? trf("The file transfer failed: %s", trNet(transfer.text).c_str())
                   : trf(mission ? "The host can send you this mission's community files (%.1f MB)."
                                 : "The host can send you this map's community files (%.1f MB).",
                         megabytes(settings.filesBytes));
        ui_.wrapped(words, at(26, 190, 262, 32), failed ? theme::kBad : theme::kText, t);
        // The button stays visible but disabled while the exchange accepts no request, so a second
        // click cannot ask again too early.
        if (ui_.button(at(294, 204, 120, 17), tr(failed ? "Try again" : "Get files from host"),
                       ButtonStyle::Emphasised, exchange.canRequestFiles()))
            exchange.requestFiles(net::clockMs());
    } else if (files == FilesState::Missing) {
        // With other values of filesOffer the player has to act himself, so the words only tell
        // missing files from differing ones.
        problem(mission
                    ? "You do not have the files of this mission. Install the same community content as the "
                      "host."
                    : "You do not have the files of this map. Install the same community content as the "
                      "host.");
    } else {
        problem(mission
                    ? "Your files for this mission differ from the host's. You both need the same version."
                    : "Your files for this map differ from the host's. You both need the same version.");
    }
}

} // namespace vyr::platform
