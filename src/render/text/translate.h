// The words of the program's own pages. They are written in English where they are made and pass through tr
// or trf where they are drawn. Also the help of option rows and the two typefaces built into the program.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vyr::render {

// "fr", "de", "es" or anything that begins with "ru"; every other code means English.
void setUiLanguage(std::string_view code);
// 0 English, 1 French, 2 German, 3 Spanish, 4 Russian.
int uiLanguage();
// Texts are English as long as it lives, if it is on.
class EnglishTexts {
public:
    explicit EnglishTexts(bool on);
    ~EnglishTexts();
    EnglishTexts(const EnglishTexts&) = delete;
    EnglishTexts& operator=(const EnglishTexts&) = delete;

private:
    int before_;
};

// The text in the selected language, or the argument itself when there is no translation.
[[gnu::format_arg(1)]] const char* tr(const char* text);
// A word whose translation depends on what it is said of: "Worms: Low" has a row of its own.
const char* trOf(std::string_view what, const char* word);
// Translates the format, then fills it in as printf does: at most 1023 bytes, cut between characters.
[[gnu::format(printf, 1, 2)]] std::string trf(const char* format, ...);

struct OptionHelp {
    const char* text;
    const char* clip; // name of the option clip that illustrates the row; may be empty
};
// Help of an option row by its label, in English or translated, with or without its value: "Music volume
// (80%)".
const OptionHelp* optionHelp(std::string_view label);

// The bytes of a built-in TrueType face, "play_regular" or "play_bold"; null and size 0 for any other name.
const unsigned char* embeddedFont(std::string_view name, std::size_t& size);

} // namespace vyr::render
