// A file that is there until a start has proved good: one that is left behind makes the next start careful.
// Its lock tells a start that failed from another copy of the program that is just starting.
#pragma once

#include <string>
#include <string_view>

namespace vyr::platform {

class StartMarker {
public:
    StartMarker() = default;
    ~StartMarker(); // the file stays
    StartMarker(const StartMarker&) = delete;
    StartMarker& operator=(const StartMarker&) = delete;

    // Has an earlier start left the file behind? An empty folder has none.
    bool leftIn(const std::string& folder);
    void write(std::string_view driver); // nothing while another copy of the program has it
    void remove();
    bool written() const { return written_; }

private:
    std::string path_;
    int file_ = -1; // locked
    bool written_ = false;
};

} // namespace vyr::platform
