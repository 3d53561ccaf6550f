// What the display does in this run, for the option rows that can only change it at the next start.
#pragma once

#include <string>

namespace vyr::platform {

struct ActiveDisplay {
    bool hdrOutputWanted = false;
    bool hdrOutput = false;
    bool fullResolution = true;
    std::string gpuDriver;

    static ActiveDisplay& get() {
        static ActiveDisplay display;
        return display;
    }
};

inline void setHdrOutputStart(bool wanted, bool active) {
    ActiveDisplay::get().hdrOutputWanted = wanted;
    ActiveDisplay::get().hdrOutput = active;
}
inline void setRenderFullActive(bool full) {
    ActiveDisplay::get().fullResolution = full;
}
inline void setActiveGpuDriver(const std::string& name) {
    ActiveDisplay::get().gpuDriver = name;
}

} // namespace vyr::platform
