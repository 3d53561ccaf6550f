// The menu's pages for what can be downloaded: art packs and newer releases. They show what the two services
// say of themselves and keep no state of theirs.
#pragma once

#include "platform/downloads/art_pack_downloader.h"
#include "platform/downloads/update_checker.h"
#include "platform/menu/menu.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace vyr::platform {

inline constexpr Colour kGood = 0xff78dc96; // what is installed, chosen or up to date

class DownloadPages {
public:
    explicit DownloadPages(Menu& menu) : menu_(menu), ui_(menu.ui_), settings_(menu.settings_) {}

    // --- download_pages.cpp --------------------------------------------------------------------------------
    void poll();                    // once a frame: chooses an art pack that has just been installed
    void pageOpened(MenuPage page); // looks for news, when that is allowed
    void openArtPacks(MenuPage from);

    // --- art_pack_page.cpp, updates_page.cpp ---------------------------------------------------------------
    void artPackPage();
    void updatesPage();
    std::string updatesLabel(); // "Updates: ...", for a row of another page

    // --- art_pack_labels.cpp: for other pages --------------------------------------------------------------
    std::string artPackLabel();
    bool downloadRuns() const;
    bool mainPackInstalled();
    bool modelsInstalled();
    std::string downloadSize(bool for3d); // of what would be downloaded
    // The offer of what the chosen graphics lack. Returns the height it took, in stage units.
    bool offerWanted(bool for3d);
    float offer(float x, float y, float w, bool for3d);

    static void openWeb(const std::string& url); // nothing but a web page

    // --- made_up_states.cpp: for pictures ------------------------------------------------------------------
    bool pretend(std::string_view state);     // false: no such state
    bool openByName(const std::string& name); // "artpack..." and "updates..."

private:
    using Packs = ArtPackDownloader;
    using Updates = AppUpdateChecker;
    using Names = Packs::Names;

    struct Remembered { // an answer from the disk
        std::string key;
        std::int32_t generation = -1; // of the packs
        std::uint64_t at = 0;         // SDL's milliseconds
        bool fits(const std::string& wanted) const;
        void renew(const std::string& wanted);
    };

    // download_pages.cpp
    const InstalledArtPack& installed(const std::string& name); // or any redesign, when that is not
    const Names& missingFor3d(const Packs::Status& status);
    bool packUpdate(const Packs::Status& status); // a newer main pack
    static std::string mainName(const Packs::Status& status);
    static bool checkingShown(bool checking, bool ended, std::uint64_t startTicks);
    static Packs::Status shownStatus(const Packs::Status& status);
    static Updates::Status shownStatus(const Updates::Status& status);

    // Lines below one another, from lineY_ on; what does not fit is scrolled to
    float base() const { return ui_.labelScale; }
    float body() const { return 0.85f * ui_.labelScale; }
    SDL_FRect at(float x, float y, float w, float h) const;
    float unitsHigh(float scale) const { return ui_.textHeight(scale) / unit_; }
    void beginPage(const char* title);
    void endPage(MenuPage back);
    void heading(const std::string& text, Colour colour, float scale, float gap);
    void row(const char* label, const std::string& value, Colour colour);
    void line(const std::string& text, Colour colour, float gap = 4);
    void note(const std::string& text); // small; nothing when it is empty
    void paragraph(const std::string& text, Colour colour, float gap, bool draw = true);
    std::string folder(const std::string& path); // on a line of its own when it is long
    void footer(const std::string& text, Colour colour);
    bool button(float x, float w, const std::string& label, ButtonStyle style = ButtonStyle::Normal,
                bool enabled = true);
    void spinner(float x, float y);
    void checkingRow();
    void automaticChecksRow();

    // art_pack_page.cpp
    void packAction(const Packs::Status& status, const InstalledArtPack& pack, bool update,
                    const std::string& checkedAt);
    void progress(const Packs::Status& status);
    void outcome(const Packs::Status& status, const InstalledArtPack& pack, bool update);
    void packButtons(const Packs::Status& status, const InstalledArtPack& pack, bool update);
    std::string extras(const Packs::Status& status); // what the pointer asks about
    std::string extraRow(const Packs::Manifest& extra, const Packs::Status& status, float height);

    // updates_page.cpp
    void newRelease(const Updates::Status& status);
    void packRow();

    Menu& menu_;
    Ui& ui_;
    Settings& settings_;

    MenuPage packsFrom_ = MenuPage::Options; // where "Back" leads
    bool offerDismissed_ = false;            // until the next start
    int pretended_ = -1; // for pictures: whether the main pack counts as installed; -1: ask the disk
    float lineY_ = 0;    // page units
    float unit_ = 1, originY_ = 0;  // a page unit's height and the page's upper edge, in pixels
    float scroll_ = 0, height_ = 0; // pixels; page units

    Remembered packKey_, missingKey_;
    InstalledArtPack pack_;
    Names missing_;
};

std::string checkedAtText(std::time_t when); // empty when never

} // namespace vyr::platform
