// Films by the names that the game's data uses: finds their files, queues them and plays them.
// Main thread only.
#pragma once

#include "formats/archives/ps1_disc.h"
#include "formats/data/string_table.h"
#include "formats/text/folders.h"
#include "platform/base/settings.h"
#include "platform/sound/movie_player.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace vyr::platform {

class Movies {
public:
    Movies(SDL_Renderer* renderer, const Settings& settings) : settings_(settings), player_(renderer) {}

    void setData(const std::string& dataDir); // ends every film

    // `force`: the user asked for it, so it plays even when films are switched off. False: it does not play.
    bool play(const std::string& name, int house, bool force);
    bool playFile(const std::string& path);
    void queue(const std::string& name, int house); // after those that play and wait
    void stop();                                    // and forget the queue
    bool playing() const { return player_.playing() || !pending_.empty(); }

    void handleEvent(const SDL_Event& event) { player_.handleEvent(event); }
    void render();

    bool available(const std::string& name, int house) const;
    std::vector<std::string> searchFolders() const;
    // Why the image of a PS1 disc is of no use; empty when it is.
    static std::string checkPs1Image(const std::string& path);

    struct Entry {
        std::string name;
        int house = 0;
        std::string title; // in English; empty in the queue
    };
    static const std::vector<Entry>& gallery(); // every film of the game, in order

    // The file's name without extension: for this house, in the language of films.
    std::string stemFor(const std::string& name, int house) const;
    // Its file, or "ps1:" and its name on the console's disc; empty: none.
    std::string locate(const std::string& stem) const;

    Audio* audio = nullptr; // not owned; null: silent
    std::string moviesDir;  // in place of the program's own folder of films
    std::string ps1Image;   // in place of the setting

private:
    struct Folder {
        formats::FolderIndex films;
        std::uint64_t readAtMs = 0; // 0: never
    };
    std::string locateOnDisc(const std::string& stem) const;
    const std::string& discImage() const { return ps1Image.empty() ? settings_.ps1Image : ps1Image; }
    bool startFile(const std::string& name, const std::string& path);
    std::string baseStemFor(const std::string& name, int house) const;
    const formats::FolderIndex& filmsIn(const std::string& folder) const;

    const Settings& settings_;
    MoviePlayer player_;
    std::string dataDir_;
    formats::StringTable texts_;
    std::vector<Entry> pending_;
    mutable std::map<std::string, Folder> folders_; // read lately
    mutable formats::ps1::Disc disc_;               // only its table of files is used
    mutable std::string openedImage_;               // what disc_ was made from; may have failed
};

} // namespace vyr::platform
