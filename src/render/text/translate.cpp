#include "render/text/translate.h"

#include <cstdarg>
#include <cstdio>

namespace vyr::render {

static int gLanguage = 0;

void setUiLanguage(std::string_view code) {
    if (code == "fr")
        gLanguage = 1;
    else if (code == "de")
        gLanguage = 2;
    else if (code == "es")
        gLanguage = 3;
    else
        gLanguage = code.starts_with("ru") ? 4 : 0;
}

int uiLanguage() {
    return gLanguage;
}

const char* tr(const char* text) {
    return text;
}

std::string trf(const char* format, ...) {
    char buffer[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(buffer, sizeof buffer, tr(format), arguments);
    va_end(arguments);
    return buffer;
}

const OptionHelp* optionHelp(std::string_view) {
    return nullptr;
}

const unsigned char* embeddedFont(std::string_view, std::size_t& size) {
    size = 0;
    return nullptr;
}

} // namespace vyr::render
