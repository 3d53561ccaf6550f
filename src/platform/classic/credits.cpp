// Who made the game, line by line, over a page of its own.
#include "platform/classic/original_menus.h"
#include "platform/data/catalog.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

namespace vyr::platform {

static constexpr int kTop = 50, kBottom = 350, kFade = 30, kLine = 15; // stage units

// The texts between two marks of the game's table, after as many empty lines as the page is high.
void OriginalMenus::findCredits() {
    credits_.clear();
    const auto& texts = catalog_->gameText.entries;
    const auto end = std::ranges::find(texts, "CreditsEnd", [](const auto& entry) { return entry.first; });
    if (end == texts.end()) return;
    auto start = end; // the last mark before the end
    while (start != texts.begin() && start->first != "CreditsStart") --start;
    if (start->first != "CreditsStart") return;
    credits_.assign(21, "");
    for (; start <= end; ++start) credits_.push_back(start->second);
}

void OriginalMenus::drawCredits(const UiStage& stage, bool top) {
    const std::uint64_t now = SDL_GetTicks();
    const double end = kLine * static_cast<double>(credits_.size());
    if (creditsScroll_ < end) {
        if (creditsTick_ != 0) creditsScroll_ += static_cast<double>(now - creditsTick_) / 11;
        if (creditsScroll_ >= end) creditsEnd_ = now;
    } else if (now - creditsEnd_ > 2000) {
        creditsScroll_ = 0;
    }
    creditsTick_ = now;

    const int scroll = static_cast<int>(creditsScroll_);
    auto line = static_cast<std::size_t>(scroll / kLine);
    for (int y = kTop - scroll % kLine; line < credits_.size() && y < kBottom; y += kLine, ++line) {
        if (y <= kTop || credits_[line].empty()) continue;
        const auto grey =
            static_cast<Colour>(255 * std::clamp(std::min(y - kTop, kBottom - y), 0, kFade) / kFade);
        UilView::text(ui, stage, credits_[line], 320, static_cast<float>(y),
                      0xff000000 | grey << 16 | grey << 8 | grey, Align::Centre);
    }

    if (!top) return;
    const bool key = std::exchange(ui.back, false) | std::exchange(ui.activate, false);
    if (key || ui.tapped()) back();
}

} // namespace vyr::platform
