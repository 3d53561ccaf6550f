/*
 * Gets the files of the chosen map or mission from a lobby's host to players whose own content
 * differs. An object serves one end: poll() runs either the host's side or the joining player's,
 * and transfer messages come in between polls through the onTransfer hook set by the constructor.
 * The host turns a new content hash into an offer and answers requests with a sender per peer; the
 * joiner compares hashes, runs a receiver and shows its progress in its lobby row. Both ends tie a
 * transfer to the content hash it began with and cancel it when the lobby moves to another.
 */
#include "platform/multiplayer/file_exchange.h"

#include "formats/data/files.h"
#include "platform/base/safefs.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/received_files.h"
#include "platform/multiplayer/start_records.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <filesystem>
#include <format>
#include <random>
#include <utility>

namespace vyr::platform {

namespace fs = std::filesystem;

namespace {

// Given to cancel() at either end, and as the error of the manifest that answers a request for
// another key.
constexpr const char* kOtherChoice = "the host chose another map";

// A co-op mission is described by its mission name, the other modes by their map. With `received`
// set, that folder counts as a source too, which lets finish judge files still in the staging
// folder.
formats::ContentManifest contentOf(const std::string& dataDir, const net::LobbySettings& settings,
                                   const std::string& received = {}) {
    const bool mission = settings.mode == net::LobbyMode::CoopMission;
    return mpContent(dataDir, mission, mission ? settings.mission : settings.map, settings.folder, received);
}

// Handed to the senders as their reader; a file that cannot be read comes back as false instead of
// an exception.
bool readSource(const formats::TransferEntry& entry, std::vector<std::uint8_t>& bytes) try {
    bytes = formats::readFile(entry.source);
    return true;
} catch (const std::exception&) {
    return false;
}

} // namespace

FileExchange::FileExchange(net::LobbyHost& host, net::Transport& transport, std::string dataDir)
    : host_(&host), transport_(transport), dataDir_(std::move(dataDir)) {
    host.onTransfer = [this](int peer, net::MsgType type, net::Bytes datagram, std::uint64_t now) {
        takeRequest(peer, type, datagram, now);
    };
}

FileExchange::FileExchange(net::LobbyClient& client, int hostPeer, net::Transport& transport,
                           std::string dataDir)
    : client_(&client), hostPeer_(hostPeer), transport_(transport), dataDir_(std::move(dataDir)) {
    // Without a receiver there is nothing to continue, so a late message of a dropped transfer is
    // ignored.
    client.onTransfer = [this](net::MsgType type, net::Bytes datagram, std::uint64_t now) {
        if (receiver_) receiver_->onMessage(type, datagram, now);
    };
}

// The hooks hold `this`, so they must go before the object does. It also means that the lobby end
// has to outlive the exchange.
FileExchange::~FileExchange() {
    if (host_) host_->onTransfer = nullptr;
    if (client_) client_->onTransfer = nullptr;
}

void FileExchange::poll(std::uint64_t now) {
    if (host_)
        pollHost(now);
    else if (client_->status == net::LobbyClient::InLobby && client_->you >= 0)
        pollClient(now);
}

// --- The host ----------------------------------------------------------------------------------------------

void FileExchange::pollHost(std::uint64_t now) {
    if (host_->started) return senders_.clear();
    // offeredKey_ is the hash the present offer was made for. The old senders are cancelled before
    // the new offer is built, so none goes on serving files of the former choice. Both start at 0
    // when nothing is chosen, and then no offer is made.
    if (host_->state.settings.contentHash != offeredKey_) {
        for (const auto& sender : senders_) sender->cancel(kOtherChoice);
        senders_.clear();
        makeOffer();
    }
    for (const auto& sender : senders_) sender->poll(now);
    // An ended sender is logged and erased in the same pass, so its end is logged once.
    std::erase_if(senders_, [&](const std::unique_ptr<net::FileSender>& sender) {
        if (sender->ended())
            SDL_Log("mp: transfer to %s %s", transport_.peerName(sender->peer).c_str(),
                    sender->state == net::FileTransfer::Done ? "done"
                                                             : ("stopped: " + sender->error).c_str());
        return sender->ended();
    });
}

void FileExchange::makeOffer() {
    net::LobbySettings& settings = host_->state.settings;
    // Noted before the manifest is built, so a choice that cannot be sent is tried once and not
    // again on each poll.
    offeredKey_ = settings.contentHash;
    offer_ = {};
    std::uint8_t files = 0;
    if (offeredKey_ != 0 && settings.savedGame == 0) {
        offer_ = formats::transferManifestOf(contentOf(dataDir_, settings), dataDir_, offeredKey_);
        // 1 means the files can be sent, 2 that they cannot. 0 stands for no offer: no key, a
        // saved game, or a manifest with an error that merely says there is nothing to send.
        files = offer_.error.empty() ? 1 : offer_.nothingToSend ? 0 : 2;
        if (files == 2) SDL_Log("mp: the files of this choice cannot be sent: %s", offer_.error.c_str());
    }
    // The lobby is told only when one of the two advertised values differs from what it already
    // shows.
    if (files == settings.filesOffer && offer_.sendBytes() == settings.filesBytes) return;
    settings.filesOffer = files;
    settings.filesBytes = offer_.sendBytes();
    host_->changed(false);
}

void FileExchange::takeRequest(int peer, net::MsgType type, net::Bytes datagram, std::uint64_t now) try {
    const std::uint32_t session = net::xferSessionOf(datagram);
    // Both peer and session must match; a message of an older session must not reach the sender of
    // a newer one.
    for (const auto& sender : senders_)
        if (sender->peer == peer && sender->session == session) return sender->onMessage(type, datagram, now);
    // Only a request opens a session, and 0 is no valid number for one; requestFiles sets the
    // lowest bit for that reason.
    if (type != net::MsgType::XferRequest || session == 0) return;
    const net::XferRequest request = net::decodeXferRequest(datagram);
    if (request.files) return;
    // A peer has one sender at most: a new session replaces the one it had.
    std::erase_if(senders_, [&](const auto& sender) { return sender->peer == peer; });
    formats::TransferManifest manifest = offer_;
    // A request for another key still gets a sender, but its manifest holds just that key and an
    // error, so the refusal goes the same way as an offer.
    if (offeredKey_ == 0 || request.contentKey != offeredKey_)
        manifest = {.contentKey = request.contentKey, .error = kOtherChoice};
    senders_.push_back(
        std::make_unique<net::FileSender>(transport_, peer, session, std::move(manifest), readSource, now));
    SDL_Log("mp: sending files to %s (%s)", transport_.peerName(peer).c_str(),
            senders_.back()->ended() ? senders_.back()->error.c_str() : "offer");
} catch (const game::SaveError&) {
} // not a request of ours

// --- The joining player ------------------------------------------------------------------------------------

bool FileExchange::filesDiffer() const {
    const net::LobbySettings& settings = client_->state.settings;
    // contentFor tells which host choice our own hash was worked out for. When the host goes from
    // key A to key B, our hash still belongs to A for a while; comparing it with B would ask for
    // files we may well have.
    return settings.filesOffer == 1 && settings.contentHash != 0 && settings.savedGame == 0 &&
           client_->want.contentFor == settings.contentHash &&
           client_->want.contentHash != settings.contentHash;
}

bool FileExchange::canRequestFiles() const {
    // A receiver for the same key blocks a request while it runs and after it succeeded, but not
    // after it failed. failedKey_ is not looked at, so a player may retry by hand what is not
    // retried automatically.
    return client_ && client_->status == net::LobbyClient::InLobby && client_->you >= 0 && filesDiffer() &&
           (!receiver_ || receiver_->state == net::FileTransfer::Failed ||
            receiver_->contentKey != client_->state.settings.contentHash);
}

void FileExchange::showInstead(const TransferStatus& status) {
    transfer = status;
    posed_ = true;
}

void FileExchange::pollClient(std::uint64_t now) {
    if (posed_) return report(now);
    const net::LobbySettings& settings = client_->state.settings;
    if (receiver_ && receiver_->contentKey != settings.contentHash) {
        receiver_->cancel(kOtherChoice);
        receiver_.reset();
        transfer = {};
    }
    // failedKey_ stops a failed transfer from starting over on each poll.
    if (!receiver_ && settings.autoSendFiles && settings.contentHash != failedKey_ && filesDiffer())
        requestFiles(now);
    if (receiver_) follow(now);
    report(now);
}

void FileExchange::follow(std::uint64_t now) {
    receiver_->poll(now);
    transfer.fraction = receiver_->progress();
    transfer.totalBytes = receiver_->wantedBytes;
    transfer.receivedBytes = // with what has arrived of the file under way
        static_cast<std::uint64_t>(transfer.fraction * static_cast<float>(transfer.totalBytes));
    transfer.stage = TransferStatus::Getting;
    if (!receiver_->ended()) return;
    const bool failed = receiver_->state == net::FileTransfer::Failed;
    transfer.stage = !failed                      ? TransferStatus::Received
                     : receiver_->missingGameData ? TransferStatus::NoGameData
                                                  : TransferStatus::Failed;
    transfer.text = receiver_->error;
    // follow() still runs on every poll after the end, while the receiver is kept. ended_ lets the
    // steps below happen once per transfer; requestFiles clears it.
    if (std::exchange(ended_, true)) return;
    if (failed) {
        failedKey_ = receiver_->contentKey;
        SDL_Log("mp: file transfer failed: %s", transfer.text.c_str());
    } else {
        client_->contentChanged();
    }
}

void FileExchange::report(std::uint64_t now) {
    net::LobbyPlayer& row = client_->want;
    const auto stage = static_cast<std::uint8_t>(transfer.stage);
    const auto percent = static_cast<std::uint8_t>(std::clamp(transfer.fraction * 100, 0.0f, 100.0f));
    // A new stage goes out at once, a new percentage at most every 250 ms. If 40 was reported at
    // 1000, a 41 reached at 1100 waits for the first poll from 1250 on.
    if (stage == row.transferState && (percent == row.transferPercent || now - lastReport_ < 250)) return;
    row.transferState = stage;
    row.transferPercent = percent;
    lastReport_ = now;
    client_->dirty = true;
}

void FileExchange::requestFiles(std::uint64_t now) {
    const net::LobbySettings& settings = client_->state.settings;
    if (client_->you < 0 || settings.contentHash == 0 || settings.savedGame != 0) return;
    failedKey_ = 0;
    ended_ = false;
    const std::uint64_t key = settings.contentHash;
    // Without a staging folder no receiver is made. The key is marked as failed, or automatic
    // sending would come back here on each poll.
    if (mpDownloadStage(key).empty()) {
        transfer = {.stage = TransferStatus::Failed, .text = "no folder for downloads"};
        failedKey_ = key;
        return;
    }
    static std::random_device random;
    receiver_ = std::make_unique<net::FileReceiver>(transport_, hostPeer_, key, random() | 1, hooks(), now);
    transfer = {.stage = TransferStatus::Getting};
}

// The files gather beside their final folder, which appears only when they are what the host has.
net::FileReceiver::Hooks FileExchange::hooks() const {
    // The hooks work on copies of the settings, key, folder and data path, not on `this`. A change
    // in the lobby during the transfer therefore cannot send files to another folder or check them
    // against another hash.
    const net::LobbySettings settings = client_->state.settings;
    const std::uint64_t key = settings.contentHash;
    const std::string stage = mpDownloadStage(key);
    net::FileReceiver::Hooks hooks;
    hooks.plan = [=, dataDir = dataDir_](const formats::TransferManifest& offered, std::vector<bool>& want,
                                         std::string& error, bool& missingGameData) {
        // Leftovers of a broken-off transfer would otherwise be fingerprinted along with the new
        // files.
        safefs::removeTree(stage);
        const TransferPlan plan = planTransfer(offered, contentOf(dataDir, settings), dataDir, stage);
        want = plan.want;
        error = plan.error;
        missingGameData = plan.missingGameData;
        if (!error.empty()) {
            safefs::removeTree(stage);
            return false;
        }
        std::uint64_t bytes = 0;
        // want runs parallel to offered.entries: element i tells whether entry i is fetched.
        for (std::size_t i = 0; i < want.size(); ++i) bytes += want[i] ? offered.entries[i].size : 0;
        SDL_Log("mp: getting %d file(s), %llu bytes, from the host",
                static_cast<int>(std::ranges::count(want, true)), static_cast<unsigned long long>(bytes));
        return true;
    };
    hooks.store = [stage](const formats::TransferManifest& manifest, std::size_t index,
                          const std::vector<std::uint8_t>& bytes, std::string& error) {
        return storeTransferFile(manifest, index, bytes, stage, error);
    };
    hooks.finish = [=, dataDir = dataDir_](std::string& error) {
        const formats::ContentManifest content = contentOf(dataDir, settings, stage);
        // Content that cannot be loaded counts as 0. The key is not 0, as requestFiles refuses
        // that, so such content fails the comparison below.
        const std::uint64_t found = content.loadable ? content.fingerprint() : 0;
        const std::string target = mpDownloadPath(key);
        // The final folder is touched only after the fingerprint matched: an older copy is removed
        // and the staging folder moved into its place. Either failure falls through to the end,
        // where the staging folder is deleted.
        if (found != key) {
            error = std::format(
                "the received files do not match the host's (fingerprint {:016x}, host {:016x})", found, key);
        } else if (safefs::removeTree(target); !safefs::movePath(stage, target, error)) {
            error = "cannot move the received files into place";
        } else {
            SDL_Log("mp: received the host's files into %s", target.c_str());
            return true;
        }
        safefs::removeTree(stage);
        return false;
    };
    return hooks;
}

} // namespace vyr::platform
