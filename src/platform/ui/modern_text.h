#pragma once

#include "platform/ui/ui.h"

#include <utility>

namespace vyr::platform {

// The program's own typeface while it lives, whatever the menu uses.
class ModernText {
public:
    explicit ModernText(Ui& ui, bool on = true) : ui_(ui), before_(std::exchange(ui.modernText, on)) {}
    ~ModernText() { ui_.modernText = before_; }
    ModernText(const ModernText&) = delete;
    ModernText& operator=(const ModernText&) = delete;

private:
    Ui& ui_;
    bool before_;
};

} // namespace vyr::platform
