// The sound device and everything that plays on it. Main thread only.
#pragma once

namespace vyr::platform {

class Audio {
public:
    void update() {} // once a frame: reopens a device that went away
    void stopAll() {}
    void deviceEvent(bool /*removed*/) {}
    void foreground() {}
    void setDevicePaused(bool) {}
};

} // namespace vyr::platform
