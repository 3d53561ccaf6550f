// The rows of the options pages, in the menu and in a running game. They are drawn where the page says, and
// write changes straight into the settings. Each set returns how many rows it takes.
#pragma once

#include "platform/base/setting_rows.h"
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

// --- The menu's list of all graphics options ---------------------------------------------------------------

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

// --- One setting -------------------------------------------------------------------------------------------

// A switch, or a choice among the values of the setting's row in platform/base/setting_rows.cpp, which has
// the words for it. Another label may take the place of the row's own.
void settingRow(Ui& ui, Settings& settings, const SDL_FRect& rect, const SettingRow& row,
                const char* label = nullptr);
template<class Value>
void settingRow(Ui& ui, Settings& settings, const SDL_FRect& rect, Value Settings::* field,
                const char* label = nullptr) {
    settingRow(ui, settings, rect, rowOf(field), label);
}

// Settings whose rows say more than that: graphics_choices.cpp.
void resolutionOrScale(Ui& ui, Settings& settings, const SDL_FRect& rect);
void renderChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void artChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void groundDetailChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
void surroundChoice(Ui& ui, Settings& settings, const SDL_FRect& rect);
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
