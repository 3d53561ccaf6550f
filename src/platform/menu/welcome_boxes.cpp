// The two boxes of the welcome page: the art pack and the films.
#include "platform/downloads/addresses.h"
#include "platform/menu/imports.h"
#include "platform/menu/welcome_page.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;
using State = ArtPackDownloader::State;

// Lays its contents out from top to bottom: y_ is the next free position, and a text, heading or
// bar goes there and moves y_ on by the height it took. Built with draw false, the box goes
// through the same steps without painting, so height() tells what the contents need before their
// final rectangle is known. The sizes are held by reference and must outlive the box.
class WelcomePage::Box {
public:
    Box(Ui& ui, const SDL_FRect& rect, const BoxSizes& sizes, bool draw)
        : ui_(ui), rect_(rect), sizes_(sizes), draw_(draw), x_(rect.x + sizes.pad), y_(rect.y + sizes.pad),
          width_(rect.w - 2 * sizes.pad) {
        if (!draw_) return;
        ui_.fill(rect, 0xc814283c);
        ui_.outline(rect, theme::kAccent);
    }

    // In smaller letters where it is long, on several lines where that is not enough. The note stands at the
    // end of the line, or below it when there is no room.
    void heading(std::string text, Colour colour, const std::string& note = "",
                 Colour noteColour = theme::kDim) {
        // The note is measured before bold goes on, because it is drawn after bold is put back.
        // line stays the height of a full-size heading even when smaller letters are chosen.
        const float line = ui_.textHeight(sizes_.heading), noteWidth = ui_.textWidth(note, sizes_.small);
        const bool bold = std::exchange(ui_.bold, true);
        const float size = ui_.textWidth(text, sizes_.heading) <= width_ ? sizes_.heading
                           : ui_.textWidth(text, sizes_.body) <= width_  ? sizes_.body
                                                                         : sizes_.small;
        // The cut comes before the width is measured, so the tests below judge the shortened text.
        if (sizes_.cutsHeading) text = ui_.ellipsize(text, width_, size);
        const float width = ui_.textWidth(text, size);
        // With a width of 290 and a padding of 7, a heading of 200 and a note of 80 share the line
        // (287). A heading of 210 makes 297 and sends the note below.
        const bool fits = width + noteWidth + sizes_.pad <= width_;
        // A wrapped heading adds its height less one line, because the step after the note adds
        // that line for both cases. A single line in smaller letters is set against the bottom of
        // the full line, level with the note.
        if (width > width_)
            y_ += ui_.wrapped(text, {x_, y_, width_, 10000}, colour, size, 0, draw_).height - line;
        else if (draw_)
            ui_.text(text, x_, y_ + line - ui_.textHeight(size), colour, size);
        ui_.bold = bold;
        const float noteLine = ui_.textHeight(sizes_.small);
        if (draw_ && fits)
            ui_.text(note, x_ + width_, y_ + line - noteLine, noteColour, sizes_.small, Align::Right);
        y_ += line + 3;
        if (fits || note.empty()) return;
        if (draw_) ui_.text(note, x_, y_, noteColour, sizes_.small);
        y_ += noteLine + 3;
    }
    void text(const std::string& text, Colour colour, bool small = false) {
        // An empty text leaves no gap either.
        if (text.empty()) return;
        y_ += ui_.wrapped(text, {x_, y_, width_, 10000}, colour, small ? sizes_.small : sizes_.body, 0, draw_)
                  .height +
              3;
    }
    void progress(float part) {
        // For a row of 20 the bar is 10 high and takes up 16: 2 above it and 4 below.
        const SDL_FRect bar{x_, y_ + 2, width_, std::round(0.5f * sizes_.row)};
        y_ += bar.h + 6;
        if (!draw_) return;
        ui_.fill(bar, 0xff05080c);
        ui_.fill({bar.x, bar.y, bar.w * std::clamp(part, 0.0f, 1.0f), bar.h}, theme::kAccent);
        ui_.outline(bar, theme::kEdge);
    }

    struct Button {
        std::string label;
        ButtonStyle style = ButtonStyle::Normal;
        bool enabled = true;
        const char* loses = "";
    };
    // Side by side when their labels have room, else below one another. Returns the one clicked, or -1.
    int buttons(std::initializer_list<Button> all) {
        // Two buttons in a width of 258 get (258 - 6) / 2 = 126 each, and with a padding of 7 a
        // label may be 117 wide. One longer label puts them all below one another at full width,
        // where rows of 20 need 46 instead of 20.
        const float gap = 6, room = sizes_.pad + 2;
        const auto count = static_cast<float>(all.size());
        float width = (width_ - gap * (count - 1)) / count;
        const float scale = ui_.labelScale * sizes_.buttonLabel;
        const bool beside = std::ranges::all_of(
            all, [&](const Button& button) { return ui_.textWidth(button.label, scale) + room <= width; });
        if (!beside) width = width_;
        const float rows = beside ? 1 : count, height = rows * sizes_.row + (rows - 1) * gap;
        // The group hangs from the lower edge of the rectangle, not from y_, so the buttons of two
        // boxes with the same lower edge end level. y_ still moves on by their height, which the
        // measuring pass needs.
        SDL_FRect at{x_, rect_.y + rect_.h - sizes_.pad - height, width, sizes_.row};
        y_ += 3 + height;
        int clicked = -1, index = 0;
        // Measuring reports no click, so callers can act on the result without asking whether they
        // draw.
        if (!draw_) return clicked;
        for (const Button& button : all) {
            // The loop goes on after a click, so that the remaining buttons are still drawn.
            if (ui_.button(at, button.label, button.style, button.enabled, sizes_.buttonLabel, button.loses))
                clicked = index;
            ++index;
            (beside ? at.x : at.y) += gap + (beside ? width : sizes_.row);
        }
        return clicked;
    }
    // The height of the rectangle plays no part here, so a measuring pass may give it as 0.
    float height() const { return y_ + sizes_.pad - rect_.y; }

private:
    Ui& ui_;
    const SDL_FRect rect_;
    const BoxSizes& sizes_;
    const bool draw_;
    const float x_;
    float y_;
    const float width_;
};

// Shows a running download, the installed pack or the offer, in that order of precedence. The
// state comes from the copies taken in frame(), so measuring and drawing within one frame agree.
float WelcomePage::artBox(const SDL_FRect& rect, const BoxSizes& sizes, bool draw) {
    ArtPackDownloader& packs = ArtPackDownloader::instance();
    Box box(ui_, rect, sizes, draw);
    if (busy_) {
        box.heading(trf("Downloading the Corvane art pack (%s)", size_.c_str()), theme::kTitle);
        // Without a total the bar stays empty instead of dividing by zero; 30 of 120 bytes give
        // 0.25.
        const bool known = status_.total > 0;
        box.progress(known ? static_cast<float>(status_.done) / static_cast<float>(status_.total) : 0);
        const std::string phase =
            status_.state == State::Verifying ? tr("Checking the download...")
            : status_.state == State::Installing
                ? tr("Installing...")
                : trf("%s of %s", shownBytes(status_.done).c_str(), shownBytes(status_.total).c_str());
        box.text(phase + " - " + tr("you can continue: it goes on in the background (Options > Art pack)."),
                 theme::kText);
        if (box.buttons({{tr("Cancel"), ButtonStyle::Normal, true, "download"}}) == 0) packs.cancel();
    } else if (installed_) {
        box.heading(tr("Corvane art pack installed"), kGood);
        box.text(
            tr("The redesigned units and buildings (Enhanced) and the 3D models (3D mode) are selected."),
            theme::kText);
    } else {
        // A failed check counts as a failure only after the button below was pressed. Otherwise
        // the player would read of a failed download without having asked for one.
        const bool failed = status_.state == State::Failed ||
                            (status_.state == State::CheckFailed && askedForPack_),
                   offline = status_.httpUnavailable;
        box.heading(trf("Download the Corvane art pack (%s, from GitHub)?", size_.c_str()), theme::kTitle);
        std::string offer =
            tr("Redesigned units and buildings for Enhanced, and the 3D models the 3D mode needs. "
               "Free, non-commercial (CC BY-NC-SA). Without it, Enhanced shows the original 1998 "
               "sprites.");
        if (failed) offer = trf("%s: %s", tr("Download failed"), trMessage(status_.message).c_str());
        // This comes last and replaces the failure text too.
        if (offline)
            offer = tr(
                "Downloading in the game is not available here. Options > Art pack has the download page.");
        box.text(offer, failed ? theme::kBad : theme::kText);
        // When offline, the button opens a page of the menu, so it needs no manifest address and
        // stays enabled.
        const bool known = offline || addresses::isChosen(packs.manifestUrl());
        if (!known) box.text(tr("no address is set (artPackManifestUrl in settings.ini)"), theme::kDim);
        const std::string download = std::string(tr(failed ? "Retry" : "Download")) + " (" + size_ + ")";
        if (box.buttons({{offline ? tr("Art pack") : download,
                          offline ? ButtonStyle::Normal : ButtonStyle::Emphasised, known}}) == 0) {
            askedForPack_ = true;
            // The packs follow the same test as size_, so that the size on the button belongs to
            // what is fetched.
            if (offline)
                menu_.downloads_->openArtPacks(MenuPage::Welcome);
            else
                packs.download({choosesReimagined() ? packs.kAllFor3d : packs.kMainPack});
        }
    }
    return box.height();
}

// A running import takes over the box and returns early; otherwise the box explains where the
// films come from. poll and takePicks are tied to draw because a layout calls this twice in a
// frame, and they should run once.
float WelcomePage::cutsceneBox(MenuResult& result, const SDL_FRect& rect, const BoxSizes& sizes, bool draw) {
    Imports& imports = *menu_.imports_;
    const auto [found, total] = imports.cutsceneCount();
    const bool all = found >= total;
    Box box(ui_, rect, sizes, draw);
    box.heading(tr("Cutscenes (optional)"), all ? kGood : theme::kTitle,
                all         ? trf("all %d found", total)
                : found > 0 ? trf("%d of %d found", found, total)
                            : tr("none found"),
                all         ? kGood
                : found > 0 ? theme::kAccent
                            : theme::kDim);
    if (imports.running()) {
        const Imports::Running import = imports.state();
        box.text(trs("Unpacking %s", import.source), theme::kText);
        box.progress(import.progress);
        // Adding 0.5 before the cast rounds to the nearest percent: 0.426 becomes 43.
        box.text(trf("%d%%   %d / %d files", static_cast<int>(import.progress * 100 + 0.5f), import.filesDone,
                     import.filesTotal),
                 theme::kDim, true);
        // The button is disabled while the import is cancelling, so a second request cannot
        // follow.
        if (box.buttons({{tr(import.cancelling ? "Cancelling..." : "Cancel"), ButtonStyle::Normal,
                          !import.cancelling, "import"}}) == 0)
            imports.cancel();
        if (draw) imports.poll(result);
        return box.height();
    }
    if (draw) imports.takePicks(result);
    box.text(
        tr(all ? "All the original cutscenes are here: they play in the campaign, between the missions."
               : "Not included in the game files: a separate free download from Fenwright, one installer per "
                 "language."),
        theme::kText);
    // At most one of these lines appears: the page's message goes first, then the news of the
    // import, then the hint while films are missing.
    if (!menu_.pageMessage.empty())
        box.text(menu_.pageMessage, theme::kBad, true);
    else if (!imports.info.empty())
        box.text(imports.info, kGood, true);
    else if (!all)
        box.text(tr("A PS1 disc image also works: Options > Game data folder."), theme::kDim, true);
    if (all) return box.height();
    // The cases are positions in the list. -1, from measuring or from a frame without a click,
    // does nothing.
    switch (box.buttons(
        {{tr("Get cutscenes"), ButtonStyle::Emphasised, addresses::isChosen(addresses::kCutscenePage)},
         {tr("Add cutscene installer...")}})) {
    case 0: DownloadPages::openWeb(addresses::kCutscenePage); break;
    case 1: imports.request(Pick::Installer); break;
    default: break;
    }
    return box.height();
}

} // namespace vyr::platform
