// What a new player meets first: which look the battlefield should have, the offer of the art pack, and where
// the films come from. It opens once, when there is game data, and is done with when the player leaves it.
#pragma once

#include "platform/menu/downloads/download_pages.h"
#include "platform/menu/menu.h"

#include <cstdint>
#include <string>

namespace vyr::platform {

class WelcomePage {
public:
    explicit WelcomePage(Menu& menu);

    void poll();       // once a frame: opens the page
    void fulfilWish(); // chooses the look that waited for its models, once they are there
    MenuResult frame();
    bool openByName(const std::string& name); // "welcome...", in a state made up for pictures

private:
    // A framed column of texts with buttons along its lower edge.
    class Box;
    struct BoxSizes {
        float pad, row;                          // pixels: around the contents; height of a button
        float heading, body, small, buttonLabel; // text scales
        bool cutsHeading = false;                // with "...", where a second line has no room
    };
    struct CardSizes {
        float pad, picture;      // pixels
        float name, body, small; // text scales
        float edge;              // pixels
    };

    bool due() const;
    void finish();
    bool choosesReimagined() const; // the 3D look: its extra packs count
    MenuResult desktop();
    MenuResult phone();
    void phoneCards(const SDL_FRect& room, float top);
    void phoneDownloads(MenuResult& result, const SDL_FRect& view);
    void phoneNote(const SDL_FRect& room, const char* text);
    void changeStep(int step);

    bool locked(int card) const { return card >= 2 && !models_; }
    void card(int card, const SDL_FRect& rect, const CardSizes& sizes, const char* description);
    // These return the height that they need; without `draw` they only measure.
    float artBox(const SDL_FRect& rect, const BoxSizes& sizes, bool draw);
    float cutsceneBox(MenuResult& result, const SDL_FRect& rect, const BoxSizes& sizes, bool draw);

    Menu& menu_;
    Ui& ui_;
    int wished_ = -1; // preset that waits for its 3D models
    Settings::GraphicsPreset insteadOf_ = Settings::GraphicsPreset::None; // chosen when it was wished
    int step_ = 0; // of the phone's layout: 0 looks, 1 downloads
    float scroll_ = 0;
    bool askedForPack_ = false; // so a failed look for it is worth telling
    // Of this frame
    ArtPackDownloader::Status status_;
    bool installed_ = false, models_ = false, busy_ = false;
    std::string size_; // of what would be downloaded
};

} // namespace vyr::platform
