// The pause pages of the original look, over the battlefield: the menu, options, saved games, the briefing
// and the questions before a game is left. The campaign uses them for games saved between two missions.
#pragma once

#include "platform/classic/page_stack.h"
#include "platform/data/save_slots.h"

#include <functional>
#include <string>
#include <vector>

namespace vyr::platform {

struct InGameRequest {
    enum class Kind { None, Resume, LoadSlot, MainMenu, Restart, Cheats, Notice };
    Kind kind = Kind::None;
    int slot = -1;         // of LoadSlot
    std::string text = {}; // of Notice
};

class InGamePages : public UilPageStack {
public:
    using UilPageStack::UilPageStack;

    // The recap file is the layout of the briefing page (empty: none), the text what it shows when the game
    // has none of its own.
    void setup(const std::string& dataDir, const formats::StringTable* texts, bool skirmishGame,
               const std::string& recap, const std::string& briefing);
    void openMenu();
    void openReplayPrompt();
    void openDialog(const std::string& name);
    bool openByName(const std::string& name); // false: not known, nothing changed
    InGameRequest frame(bool smooth);

    // Saves under a title, or says why not.
    std::function<bool(int slot, const std::string& title, std::string& error)> saveFunction;
    bool canSave = true;
    bool cheatsAllowed = true;

protected:
    std::string pageFile(const std::string& name) const override;
    const formats::UilPage* page(const std::string& name) override;
    bool special(const std::string& name) override;
    void enter(const std::string& name, UilState& state) override;
    void overrides(const std::string& name, UilOverrides& changes) override;
    void command(const std::string& page, std::string_view word, const std::string& argument) override;
    void widgetEvent(const std::string& page, const UilEvents& events, UilState& state) override;
    void stackEmpty() override { request_.kind = InGameRequest::Kind::Resume; }

private:
    std::string menuName() const { return skirmish_ ? "INGAME_SKIRMISH" : "INGAME"; }
    void listSaves(UilList& list, bool withEmpty, bool withAutosaves);
    void selectSlot(UilList& list, int slot) const; // if it is among the rows
    void fillRecap(UilState& state);
    const SaveSlot* slotAt(const std::string& page, const std::string& list); // null: none selected
    void parseTitle(const std::string& page);
    void deleteChosen();
    void save();

    bool skirmish_ = false;
    std::string recapFile_, briefingText_;
    InGameRequest request_;
    std::vector<SaveSlot> slots_;         // behind the rows of the list filled last
    int deleteSlot_ = -1, saveSlot_ = -1; // chosen, while a question is asked
    std::string saveTitle_;
    formats::UilPage menuPage_; // with the way to the cheats
    std::string menuPageName_;  // that it was made for; empty: none
};

} // namespace vyr::platform
