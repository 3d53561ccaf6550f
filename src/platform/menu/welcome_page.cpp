/*
 * Runs the welcome page: it opens itself when due, lets the player pick a graphics look, offers
 * the downloads and marks itself as done on leaving. Once a frame, frame() copies the download
 * state into members and then hands over to the window's or the phone's layout, which both draw
 * the same cards and boxes. A look whose 3D models are installed, or that needs none, is applied
 * at a click. Otherwise it is kept in wished_, and fulfilWish() applies it once the models are
 * there. Both layouts measure the texts and boxes first and give the pictures on the cards a share
 * of the height that is left.
 */
#include "platform/menu/welcome_page.h"

#include "platform/classic/original_menus.h"
#include "platform/classic/program_pages.h"
#include "platform/options/option_rows.h"
#include "platform/previews/preview_cards.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;
using Preset = Settings::GraphicsPreset;

namespace {

// A card's number is cast to a graphics preset, so the badges, the preset labels and both lists of
// descriptions must keep the order of the presets. From card 2 on, a look needs the 3D models.
constexpr int kLooks = 4;
constexpr std::array<const char*, kLooks> kBadges{"1998", "2D", "3D", "3D"};
constexpr const char* kLater = "3D is switched on when the art pack is installed.";
constexpr const char* kAnyTime = "You can change it any time in Options > Graphics.";

} // namespace

WelcomePage::WelcomePage(Menu& menu) : menu_(menu), ui_(menu.ui_) {}

// True while the page has not been finished and one of the two main menus is in front. The stack
// is tested for being empty before back() is called, which would be undefined on an empty one.
bool WelcomePage::due() const {
    if (menu_.settings_.firstRunArtPackAsked || menu_.dataDir_.empty() || !menu_.persistent_) return false;
    const std::vector<std::string>& stack = menu_.original_->stack;
    return menu_.page == MenuPage::Main ||
           (menu_.page == MenuPage::Original && !stack.empty() && stack.back() == pages::kMain);
}

// A wish made while preset A was set is dropped as soon as the setting is no longer A, even if the
// models arrive in the same frame. Otherwise it waits for the models. The exchange clears the wish
// as it is applied, so it is carried out once.
void WelcomePage::fulfilWish() {
    if (menu_.settings_.graphicsPreset != insteadOf_) wished_ = -1; // another look was chosen on another page
    if (wished_ < 0 || !menu_.downloads_->modelsInstalled()) return;
    menu_.settings_.applyPreset(static_cast<Preset>(std::exchange(wished_, -1)));
    menu_.dirty = true;
}

void WelcomePage::poll() {
    if (!due()) return;
    SDL_Log("First run: welcome page");
    // The phone's layout starts with the looks again, whatever step an earlier visit ended on.
    step_ = 0;
    menu_.open(MenuPage::Welcome);
}

void WelcomePage::finish() {
    // Without this mark due() would hold again on the main page, and poll() would bring the
    // welcome page straight back.
    menu_.settings_.firstRunArtPackAsked = true;
    menu_.dirty = true;
    menu_.open(MenuPage::Main);
}

// A waiting wish counts before the active preset, so the download already includes the 3D packs
// while another look is still in use.
bool WelcomePage::choosesReimagined() const {
    constexpr int kThreeD = static_cast<int>(Preset::ThreeD);
    return (wished_ >= 0 ? wished_ : static_cast<int>(menu_.settings_.activePreset())) == kThreeD;
}

MenuResult WelcomePage::frame() {
    menu_.backdrop(menu_.backPicture_, 0.35f);
    DownloadPages& downloads = *menu_.downloads_;
    // Taken once per frame, before any layout. The boxes are measured and then drawn from these
    // members, and a state that changed in between could make the two disagree.
    status_ = ArtPackDownloader::instance().status();
    installed_ = downloads.mainPackInstalled();
    models_ = downloads.modelsInstalled();
    busy_ = downloads.downloadRuns();
    size_ = downloads.downloadSize(choosesReimagined());
    return menu_.phoneUi() ? phone() : desktop();
}

// --- The looks ---------------------------------------------------------------------------------------------

void WelcomePage::card(int card, const SDL_FRect& rect, const CardSizes& sizes, const char* description) {
    const auto index = static_cast<std::size_t>(card);
    Settings& settings = menu_.settings_;
    const bool waits = locked(card);
    // A locked card is chosen by the wish, an open one by the active preset, and that only while
    // no wish waits. So no two cards are marked at once.
    const bool chosen =
        waits ? wished_ == card : wished_ < 0 && static_cast<int>(settings.activePreset()) == card;
    ui_.fill(rect, chosen ? 0xe6183046 : 0xc80b121a);
    bool hovered = false;
    if (ui_.hotspot(rect, &hovered)) {
        // A locked card works as a switch: with wished_ at 2, a click on card 3 sets 3, and
        // another click on card 3 sets -1. An open card clears the wish and applies its preset at
        // once.
        wished_ = waits && wished_ != card ? card : -1;
        if (!waits) settings.applyPreset(static_cast<Preset>(card));
        // Read after applyPreset, so it holds the preset that is in force while the wish waits.
        // fulfilWish() compares against it.
        insteadOf_ = settings.graphicsPreset;
        menu_.dirty = true;
    }

    const float x = rect.x + sizes.pad, width = rect.w - 2 * sizes.pad;
    // The picture stays marked as unavailable for a locked card or when there are no previews.
    GraphicsPreviews::Picture picture{.unavailable = true};
    if (menu_.previews && !waits) picture = menu_.previews->preset(static_cast<Preset>(card), settings);
    drawPreviewCard(ui_, {x, rect.y + sizes.pad, width, sizes.picture}, picture, tr(kBadges[index]),
                    waits ? tr("Needs the art pack") : "", sizes.small);

    float y = rect.y + 1.5f * sizes.pad + sizes.picture;
    const float line = ui_.textHeight(sizes.name);
    const char *name = tr(Settings::kPresetLabels[static_cast<std::size_t>(index)]),
               *note = !chosen ? "" : tr(waits ? "after the download" : "Chosen");
    // The name is measured in bold because it is drawn in bold; the note is measured and drawn in
    // the weight that was set before.
    const bool bold = std::exchange(ui_.bold, true);
    const float nameWidth = ui_.textWidth(name, sizes.name);
    ui_.bold = bold;
    // Half a line is kept between name and note. If both need 125 in a width of 100, fit is 0.8
    // and both shrink by the same factor; with room to spare it stays 1.
    const float both = nameWidth + ui_.textWidth(note, sizes.small) + (chosen ? 0.5f * line : 0),
                fit = std::min(width / both, 1.0f); // side by side in every language
    ui_.bold = true;
    ui_.text(name, x, y + line - ui_.textHeight(fit * sizes.name), waits ? theme::kDim : theme::kTitle,
             fit * sizes.name);
    ui_.bold = bold;
    ui_.text(note, x + width, y + line - ui_.textHeight(fit * sizes.small), kGood, fit * sizes.small,
             Align::Right);
    y += line + 2;
    ui_.wrapped(tr(description), {x, y, width, rect.y + rect.h - y}, waits ? theme::kDim : theme::kText,
                sizes.body);
    // Uses the state from before this frame's click, as do the fill and the note; a new choice
    // shows in the next frame.
    ui_.outline(rect,
                chosen    ? theme::kAccent
                : hovered ? theme::kTitle
                          : theme::kEdge,
                chosen ? 2 * sizes.edge : sizes.edge);
}

// --- The window's layout -----------------------------------------------------------------------------------

MenuResult WelcomePage::desktop() {
    // at() takes stage units and returns pixels. Lengths that are added to y directly must be
    // multiplied by s.
    const float s = menu_.stageScale_, large = ui_.labelScale, body = 0.85f * large;
    const auto at = [this](float x, float y, float w, float h) { return menu_.onStage(x, y, w, h); };
    ui_.panel(at(16, 10, 608, 384), theme::kPanel);

    const SDL_FRect page = at(28, 18, 584, 342);
    float y = page.y;
    const bool bold = std::exchange(ui_.bold, true);
    ui_.text(tr("Welcome to Corvane"), page.x, y, theme::kTitle, std::round(1.5f * large));
    ui_.bold = bold;
    y += ui_.textHeight(std::round(1.5f * large)) + 4 * s;
    y += ui_.wrapped(tr("Corvane is a free, native rebuild of Torvana (1998). It plays the original game - "
                        "campaigns, missions, rules and balance - from your own game files, with optional "
                        "modern graphics."),
                     {page.x, y, page.w, 40 * s}, theme::kText, body)
             .height +
         6 * s;
    const float line = ui_.textHeight(large);
    ui_.text(tr("Choose your look"), page.x, y, theme::kAccent, large);
    ui_.text(tr(kAnyTime), page.x + page.w, y + line - ui_.textHeight(body), theme::kDim, body, Align::Right);
    y += line + 4 * s;

    // The texts follow what is installed, so they can change while the page is open, and with them
    // the measured height below.
    const std::array<const char*, kLooks> descriptions{
        "The 1998 game, exactly: the original pixels, sidebar, shroud and effects.",
        installed_ || redesignArtPackInstalled() // perhaps somebody else's
            ? "Modern 2D: redesigned units and buildings, designed terrain, lighting, modern effects and "
              "the modern panel."
            : "Modern 2D: designed terrain, lighting, modern effects and the modern panel, with the "
              "original 1998 unit and building sprites.",
        models_ ? "A 2.5D battlefield: 3D models, 3D terrain with sun shadows, modern effects."
                : "A 2.5D battlefield with 3D models. Needs the art pack.",
        models_ ? "The original 1998 tiles on the 3D battlefield, with 3D models."
                : "The original 1998 tiles in 3D. Needs the art pack."};
    // The picture's height is 0 until the boxes have been measured.
    CardSizes card{4 * s, 0, large, 0.95f * body, body, 1};
    // Cards of 138.5 at steps of 148.5 leave gaps of 10, and 3 * 148.5 + 138.5 is 584, the width
    // of the page.
    const float cardWidth = 138.5f * s;
    // The tallest description sets the height of all four cards. It is limited to 70 stage units,
    // so that a long translation cannot push the boxes off the page.
    float text = 0;
    for (const char* description : descriptions)
        text = std::max(
            text, ui_.wrapped(tr(description), {0, 0, cardWidth - 2 * card.pad, 1000}, 0, card.body, 0, false)
                      .height);
    text = std::min(text, 70 * s) + line + 2 + 2 * card.pad;

    // The pictures get what the boxes below leave.
    BoxSizes box{7 * s, 20 * s, 0.95f * large, body, 0.9f * body, 0.85f};
    MenuResult result;
    const SDL_FRect art = at(28, 0, 304, 0), films = at(340, 0, 272, 0);
    // Measured with draw false, so nothing is clicked or polled here. The taller box decides for
    // both.
    const float boxes = std::max(artBox(art, box, false), cutsceneBox(result, films, box, false));
    const float bottom = page.y + page.h, gap = 8 * s;
    // At a stage scale of 1 the picture is between about 43 and 78 high: a rest of 60 is used as
    // it is, a rest of 20 becomes 43 and a rest of 100 becomes 78.
    card.picture = std::clamp(bottom - boxes - gap - y - text, cardWidth * 5 / 16, cardWidth * 9 / 16);
    const float height = text + card.picture;
    for (int i = 0; i < kLooks; ++i)
        this->card(i, {page.x + 148.5f * s * static_cast<float>(i), y, cardWidth, height}, card,
                   descriptions[static_cast<std::size_t>(i)]);
    y += height + gap;
    // When the pictures are at their least height and the boxes still do not fit, the headings are
    // cut to one line. The extra pixel keeps rounding from setting this off.
    box.cutsHeading = boxes > bottom - y + 1;
    artBox({art.x, y, art.w, bottom - y}, box, true);
    cutsceneBox(result, {films.x, y, films.w, bottom - y}, box, true);

    if (wished_ >= 0 && !models_) {
        const SDL_FRect note = at(28, 370, 0, 0);
        ui_.text(tr(kLater), note.x, note.y, theme::kDim, body);
    }
    const bool goesOn = installed_ || busy_;
    // The single | evaluates both sides. With || a click on the button would leave ui_.back set
    // for whatever reads it next.
    if (ui_.button(at(462, 366, 150, 22), tr(goesOn ? "Continue" : "Not now"),
                   goesOn ? ButtonStyle::Emphasised : ButtonStyle::Normal) |
        std::exchange(ui_.back, false))
        finish();
    return result;
}

// --- The phone's layout ------------------------------------------------------------------------------------

void WelcomePage::changeStep(int step) {
    step_ = step;
    // The downloads start at the top on each entry; the looks do not scroll.
    if (step == 1) scroll_ = 0;
    ui_.focus = 0;
    ui_.focusHold = 2;
}

void WelcomePage::phoneNote(const SDL_FRect& room, const char* text) {
    // With dp 2 and a body scale of 2 the scale is the larger of 2.16 and 1.8.
    const float scale = std::max(13.5f * menu_.dp() / 12.5f, 0.9f * menu_.bodyScale_);
    // Measured first to centre the note in the row. A text taller than the row starts at its top
    // edge instead of above it.
    const float height = ui_.wrapped(tr(text), room, 0, scale, 0, false).height;
    ui_.wrapped(tr(text), {room.x, room.y + std::max((room.h - height) / 2, 0.0f), room.w, room.h},
                theme::kDim, scale);
}

// The looks come first, the downloads on a second page.
MenuResult WelcomePage::phone() {
    const float dp = menu_.dp(), pad = std::round(12 * dp), gap = std::round(10 * dp),
                row = std::round(48 * dp);
    const float large = ui_.labelScale, titleScale = std::round(1.3f * large);
    const auto [w, h] = menu_.drawingSize();
    ui_.fill({0, 0, w, h}, 0x6e000000);
    const SDL_FRect safe = menu_.safeArea();
    const SDL_FRect room{safe.x + pad, safe.y + std::round(8 * dp), safe.w - 2 * pad,
                         safe.h - pad - std::round(8 * dp)};
    const float titleHeight = ui_.textHeight(titleScale), right = room.x + room.w;
    // The row of buttons is fixed to the lower edge, and the contents get what lies between top
    // and buttons.
    const float top = room.y + titleHeight + std::round(4 * dp), buttons = room.y + room.h - row;

    const bool bold = std::exchange(ui_.bold, true);
    ui_.text(tr(step_ == 1 ? "Downloads" : "Welcome to Corvane"), room.x, room.y, theme::kTitle, titleScale);
    ui_.bold = bold;
    ui_.text(step_ == 1 ? "2 / 2" : "1 / 2", right, room.y + titleHeight - ui_.textHeight(large), theme::kDim,
             large, Align::Right);
    // A button has a least width in dp but grows with its label, so a long translation keeps 40 dp
    // around it.
    const auto widthOf = [&](const std::string& label, float least) {
        return std::max(std::round(least * dp), ui_.textWidth(label, large) + 40 * dp);
    };
    const bool later = wished_ >= 0 && !models_;

    MenuResult result;
    if (step_ == 0) {
        phoneCards({room.x, top, room.w, buttons - gap - top}, top);
        const std::string next = std::string(tr("Next")) + "  >";
        const float width = widthOf(next, 180);
        phoneNote({room.x, buttons, room.w - width - gap, row}, later ? kLater : kAnyTime);
        if (ui_.button({right - width, buttons, width, row}, next, ButtonStyle::Emphasised)) changeStep(1);
        // Back leaves the page from the first step, while on the second it returns to the first.
        if (std::exchange(ui_.back, false)) finish();
        return result;
    }
    const float viewTop = top + std::round(4 * dp);
    phoneDownloads(result, {room.x, viewTop, room.w, buttons - gap - viewTop});
    const bool goesOn = installed_ || busy_;
    const char *backLabel = tr("Back"), *endLabel = tr(goesOn ? "Continue" : "Not now");
    const float backWidth = widthOf(backLabel, 140), endWidth = widthOf(endLabel, 180);
    if (later)
        phoneNote({room.x + backWidth + gap, buttons, room.w - backWidth - endWidth - 2 * gap, row}, kLater);
    // Again a single |, so that back is cleared even when the button was clicked.
    if (ui_.button({room.x, buttons, backWidth, row}, backLabel) | std::exchange(ui_.back, false))
        changeStep(0);
    // It lies where "Next" was, and the page never comes again.
    if (ui_.button({right - endWidth, buttons, endWidth, row}, endLabel,
                   goesOn ? ButtonStyle::Emphasised : ButtonStyle::Normal, true, 1, "page"))
        finish();
    return result;
}

void WelcomePage::phoneCards(const SDL_FRect& room, float top) {
    const float dp = menu_.dp(), large = ui_.labelScale, gap = std::round(10 * dp);
    const std::array<const char*, kLooks> descriptions{
        "The 1998 game, exactly as it was.",
        installed_ || redesignArtPackInstalled()
            ? "Modern 2D with redesigned units and buildings."
            : "Modern 2D terrain and effects, the original unit sprites.",
        "A 2.5D battlefield with 3D models and sun shadows.", "The original 1998 tiles in 3D."};
    ui_.text(tr("Choose your look"), room.x, top, theme::kAccent, large);
    top += ui_.textHeight(large) + std::round(6 * dp);

    CardSizes card{std::round(8 * dp),
                   0,
                   large,
                   std::max(15 * dp / 12.5f, menu_.bodyScale_),
                   std::max(13.5f * dp / 12.5f, 0.9f * menu_.bodyScale_),
                   std::max(dp, 1.0f)};
    // Three gaps lie between four cards: a room of 800 with gaps of 10 gives 770 / 4, rounded down
    // to 192.
    const float width = std::floor((room.w - 3 * gap) / kLooks), inner = width - 2 * card.pad;
    float text = 0;
    for (const char* description : descriptions)
        text =
            std::max(text, ui_.wrapped(tr(description), {0, 0, inner, 1000}, 0, card.body, 0, false).height);
    // The padding counted here is one and a half above the name and one below the description.
    text += 2.5f * card.pad + ui_.textHeight(large) + 2;
    const float height = room.y + room.h - top;
    // The picture is five eighths of the inner width, less where the height is short, but at least
    // 24 dp. With an inner width of 176 and 150 left it is 110, and the remaining 40 puts the
    // cards 20 lower.
    card.picture = std::max(24 * dp, std::min(0.625f * inner, height - text));
    top += std::max(std::round((height - text - card.picture) / 2), 0.0f);
    for (int i = 0; i < kLooks; ++i)
        this->card(i, {room.x + (width + gap) * static_cast<float>(i), top, width, text + card.picture}, card,
                   descriptions[static_cast<std::size_t>(i)]);
}

void WelcomePage::phoneDownloads(MenuResult& result, const SDL_FRect& view) {
    const float dp = menu_.dp(), gap = std::round(10 * dp), width = std::floor((view.w - gap) / 2);
    const BoxSizes sizes{gap,
                         std::round(48 * dp),
                         ui_.labelScale,
                         std::max(15 * dp / 12.5f, menu_.bodyScale_),
                         std::max(13.5f * dp / 12.5f, 0.9f * menu_.bodyScale_),
                         1};
    // The second column takes the rest of the width, so rounding loses no pixel: 801 with a gap of
    // 10 gives 395 and 396.
    SDL_FRect art{view.x, 0, width, 0}, films{view.x + width + gap, 0, view.w - width - gap, 0};
    // Both boxes get the height of the taller one, or of the view if that is more. It has to be
    // known before beginScroll, which takes it and returns where the contents start.
    art.h = films.h = std::max({view.h, artBox(art, sizes, false), cutsceneBox(result, films, sizes, false)});
    art.y = films.y = ui_.beginScroll(view, scroll_, art.h, std::max(4 * dp, 4.0f));
    artBox(art, sizes, true);
    cutsceneBox(result, films, sizes, true);
    ui_.endScroll();
}

} // namespace vyr::platform
