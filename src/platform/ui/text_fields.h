// One-line text entry for pages: one field at a time has the keyboard.
#pragma once

#include "platform/ui/ui.h"

#include <SDL3/SDL_video.h>

#include <string>
#include <string_view>

namespace vyr::platform {

// For every frame of a line that is typed into: the system's keyboard leaves this place, in pixels, free.
// `asked`: it comes up, also when the player has put it away before.
void typeInto(SDL_Window* window, const SDL_FRect& place, bool asked); // the window may be null

// Of a text in UTF-8 or in a code page.
void eraseLastCharacter(std::string& typed);

class TextFields {
public:
    explicit TextFields(SDL_Window* window) : window_(window) {} // may be null

    struct Length {
        std::size_t letters, bytes; // in UTF-8 a letter may take several

        constexpr Length(std::size_t most) : letters(most), bytes(most) {}
        constexpr Length(std::size_t mostLetters, std::size_t mostBytes)
            : letters(mostLetters), bytes(mostBytes) {}
    };
    static const Length kPlayerName, kChatLine; // what other players get whole

    // At the top of a page: Enter and Escape go to the field that is being edited. Who just begins to type
    // writes into `typedInto`, if there is one and no keyboard would come up for it.
    void beginPage(Ui& ui, int typedInto = -1);
    enum Look { Labelled, Placeholder, Masked };
    // True when Enter was pressed in it. Ids are the page's own, from 0.
    bool field(Ui& ui, const SDL_FRect& rect, std::string_view label, std::string& value, int id,
               Length longest, Look look = Labelled);
    void stop();
    bool editing(int id) const { return focus_ == id; }

private:
    void edit(Ui& ui, std::string& value, Length longest);

    SDL_Window* window_;
    int focus_ = -1;
    bool submit_ = false;
};

inline constexpr TextFields::Length TextFields::kPlayerName{24, 32}, TextFields::kChatLine{120, 160};

} // namespace vyr::platform
