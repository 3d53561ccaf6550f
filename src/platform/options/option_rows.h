// The rows of the options pages, in the menu and in a running game. They are drawn where the page says, and
// write changes straight into the settings. Each set returns how many rows it takes.
#pragma once

#include "platform/base/settings.h"
#include "platform/options/picture_options.h"
#include "platform/ui/ui.h"

#include <functional>

namespace vyr::platform {

using RowAt = std::function<SDL_FRect(int row)>;

int optionsTabStrip(Ui& ui, int current, const RowAt& tab); // the tab clicked, or -1

int generalGameRows(Ui& ui, Settings& settings, const RowAt& row);
int controlsOptionRows(Ui& ui, Settings& settings, const RowAt& row);
int rulesOptionRows(Ui& ui, Settings& settings, const RowAt& row);
int inGameGraphicsRows(Ui& ui, Settings& settings, const RowAt& row);
int displayAdjustRows(Ui& ui, Settings& settings, const RowAt& row);
int languageOptionRows(Ui& ui, Settings& settings, const RowAt& row);

// --- The menu's list of all graphics options: graphics_list.cpp
// ---------------------------------------------

// Heights and places are in the page's own units.
struct OptionListLayout {
    std::function<SDL_FRect(float y, float height)> rowRect; // in pixels
    float rowHeight, rowGap, headerHeight;
    std::function<void()> openArtPack; // may be empty
};

// These return the height that they took. The window may be null.
float optionHeader(Ui& ui, const OptionListLayout& layout, float y, const char* title, const char* note);
float graphicsOptionList(Ui& ui, Settings& settings, const OptionListLayout& layout, float y,
                         SDL_Window* window, PictureProbe* probe);
float displayOptionList(Ui& ui, Settings& settings, const OptionListLayout& layout, float y,
                        SDL_Window* window);

// --- Single graphics rows: graphics_choices.cpp ------------------------------------------------------------

using ChoiceRow = void (*)(Ui& ui, Settings& settings, const SDL_FRect& rect);

void resolutionOrScale(Ui& ui, Settings& settings, const SDL_FRect& rect);
void renderChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void shroudLookChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void artChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void effectsChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void healthChoice(Ui& ui, Settings& settings, const SDL_FRect& rect, const char* label);
void shroudChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void panelChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void terrain3dChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void terrain2dChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void timeOfDayChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void lightingChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void classicViewChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void touchLayoutChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void phoneUiSizeChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void effectsIntensityChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void groundDetailChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void surroundChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void infantrySizeChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void infantry3dChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);

// Downloads that some rows depend on.
enum class OptionalPack { GroundClutter, PhotoTerrain, ReimaginedModels };
bool packMissing(OptionalPack pack);
void packToggleNote(Ui& ui, OptionalPack pack); // before the toggle
void packHint(Ui& ui, const SDL_FRect& rect, const std::string& label, OptionalPack pack, bool noRowNote);

bool redesignArtPackInstalled();
void overrideRedesignArtPackInstalled(int value); // -1: ask the packs; else the answer

// --- Shared by the rows ------------------------------------------------------------------------------------

std::vector<std::string> trList(std::initializer_list<const char*> texts);
void choiceRow(Ui& ui, const SDL_FRect& rect, const char* label, int& value,
               std::initializer_list<const char*> texts);
// A choice of two.
void switchRow(Ui& ui, const SDL_FRect& rect, const char* label, bool& value, const char* off,
               const char* on);
SDL_FRect leftPart(const SDL_FRect& row, float share = 0.5f);
SDL_FRect rightPart(const SDL_FRect& row, float share = 0.5f);

} // namespace vyr::platform
