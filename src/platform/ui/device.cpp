/*
 * Finds the machine's model identifier and sorts it into a tier or tells whether it is a phone.
 */
#include "platform/ui/device.h"

#include "switches/switches.h"

#include <sys/utsname.h>

#include <charconv>

namespace vyr::platform {

std::string deviceModel() {
    // In the simulator uname names the host's processor, so this value goes first.
    if (const char* model = switchValue("SIMULATOR_MODEL_IDENTIFIER"); model && *model) return model;
    utsname system{};
    return uname(&system) == 0 ? system.machine : "";
}

DeviceTier deviceTierOf(std::string_view model) {
    constexpr std::string_view kTablet = "iPad";
    if (!model.starts_with(kTablet)) return DeviceTier::Standard;
    model.remove_prefix(kTablet.size());
    int generation = 0;
    // Parsing stops at the comma: iPad7,5 gives 7 and Lite, iPad8,1 gives 8 and Standard. Without
    // a number generation stays 0, also Standard.
    std::from_chars(model.data(), model.data() + model.size(), generation);
    const bool lite = (generation >= 1 && generation <= 7) || generation == 11;
    return lite ? DeviceTier::Lite : DeviceTier::Standard;
}

DeviceTier deviceTier() {
    return deviceTierOf(deviceModel());
}

const char* deviceTierName(DeviceTier tier) {
    return tier == DeviceTier::Lite ? "lite" : "standard";
}

bool isPhoneDevice() {
    // Worked out once; later calls return the first answer.
    static const bool phone = [] {
        const std::string model = deviceModel();
        return model.starts_with("iPhone") || model.starts_with("iPod");
    }();
    return phone;
}

} // namespace vyr::platform
