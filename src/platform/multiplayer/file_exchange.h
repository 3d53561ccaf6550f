// Players who lack the files of the chosen game get them from the host, while they wait in the lobby.
#pragma once

#include "net/file_transfer.h"
#include "net/lobby_client.h"
#include "net/lobby_host.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace vyr::platform {

// The joining player's transfer, to show.
struct TransferStatus {
    enum Stage { Idle, Getting, Received, Failed, NoGameData };
    Stage stage = Idle;
    float fraction = 0;
    std::uint64_t receivedBytes = 0, totalBytes = 0;
    std::string text{}; // why it failed, in English
};

class FileExchange {
public:
    // One of the two ends, polled after it.
    FileExchange(net::LobbyHost& host, net::Transport& transport, std::string dataDir);
    FileExchange(net::LobbyClient& client, int hostPeer, net::Transport& transport, std::string dataDir);
    ~FileExchange();
    FileExchange(const FileExchange&) = delete;
    FileExchange& operator=(const FileExchange&) = delete;

    void poll(std::uint64_t now);
    bool canRequestFiles() const; // a joining player by hand
    void requestFiles(std::uint64_t now);
    void showInstead(const TransferStatus& status); // from now on, without a transfer

    TransferStatus transfer;

private:
    void pollHost(std::uint64_t now);
    void makeOffer();
    void takeRequest(int peer, net::MsgType type, net::Bytes datagram, std::uint64_t now);
    void pollClient(std::uint64_t now);
    void follow(std::uint64_t now); // the transfer under way
    void report(std::uint64_t now); // to the lobby
    bool filesDiffer() const;
    net::FileReceiver::Hooks hooks() const;

    net::LobbyHost* host_ = nullptr;
    net::LobbyClient* client_ = nullptr;
    const int hostPeer_ = -1;
    net::Transport& transport_;
    const std::string dataDir_;

    std::uint64_t offeredKey_ = 0;
    formats::TransferManifest offer_;
    std::vector<std::unique_ptr<net::FileSender>> senders_;

    std::unique_ptr<net::FileReceiver> receiver_;
    std::uint64_t failedKey_ = 0; // not asked for again without being told to
    std::uint64_t lastReport_ = 0;
    bool ended_ = false; // the transfer, and everybody knows
    bool posed_ = false; // the status is made up
};

} // namespace vyr::platform
