// The original look pauses with the older game's own pages.
#include "platform/classic/in_game_pages.h"
#include "platform/session/session.h"
#include "render/text/translate.h"

#include <utility>

namespace vyr::platform {

using Kind = InGameRequest::Kind;

// Built at the first call and then shared by the pause and the replay prompt, so both work on the
// same stack of pages. The save function captures this session and must not be called after its
// end.
InGamePages& Session::classicPause(Ui& ui) {
    if (classicPause_) return *classicPause_;
    classicPause_ = std::make_unique<InGamePages>(renderer_, ui, settings_);
    classicPause_->setup(data->dataDir, &data->text, data->start.skirmish, recapFile(), data->start.briefing);
    classicPause_->saveFunction = [this](int slot, const std::string& label, std::string& error) {
        return saveToSlot(slot, error, label, false);
    };
    return *classicPause_;
}

void Session::drawClassicPause(Ui& ui) {
    InGamePages& pages = classicPause(ui);
    // The fresh mark is tested first, so it is used up even when another reason would open a page
    // too.
    if (std::exchange(pause_.fresh, false) || pages.stack.empty() || !classicPage_.empty()) {
        // The requested page's name is taken out, so it opens just once; a name that can't be
        // opened leads to the menu.
        if (!pages.openByName(std::exchange(classicPage_, {}))) pages.openMenu();
    }
    const bool running = endState() == End::Running;
    // A replay, an ended game or a lacking folder for saves rules saving out.
    pages.canSave = running && !replayPlayer_ && !savesDir().empty();
    pages.cheatsAllowed = running && ruleCheats();
    const InGameRequest request = pages.frame(settings_.touchLayout == 1);
    for (const MenuSound& click : std::exchange(pages.sounds, {})) uiSound(click.name.c_str());
    switch (request.kind) {
    case Kind::None: break;
    case Kind::Resume: resume(); break;
    case Kind::LoadSlot:
        // Only a failure leaves a notice, in the player's language.
        if (std::string error; !leaveForSlot(request.slot, error)) notice = render::tr(error.c_str());
        break;
    case Kind::Notice: notice = request.text; break;
    case Kind::MainMenu: leave = Leave::ToMenu; break;
    case Kind::Restart: requestRestart(); break;
    case Kind::Cheats:
        if (ruleCheats()) openCheats(true);
        break;
    }
}

// After a lost skirmish: once more, or back to the menu.
void Session::drawReplayPrompt(Ui& ui) {
    // The pages are drawn with modern text off; the former value has to be put back before
    // leaving, as the same Ui serves other drawing.
    const bool modern = std::exchange(ui.modernText, false);
    InGamePages& pages = classicPause(ui);
    // Opened the first time only, since opening it in each frame would start the prompt over.
    if (!std::exchange(replayPrompted_, true)) pages.openReplayPrompt();
    const InGameRequest request = pages.frame(settings_.touchLayout == 1);
    ui.modernText = modern;
    for (const MenuSound& click : std::exchange(pages.sounds, {})) uiSound(click.name.c_str());
    if (request.kind == Kind::Restart) requestRestart();
    // Resume leads to the menu here, unlike in the pause, as the game is already lost.
    if (request.kind == Kind::Resume || request.kind == Kind::MainMenu) leave = Leave::ToMenu;
}

} // namespace vyr::platform
