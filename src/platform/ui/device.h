// What kind of machine this is: phones and older tablets get layouts and defaults of their own.
#pragma once

#include <string>
#include <string_view>

namespace vyr::platform {

enum class DeviceTier { Lite, Standard };

std::string deviceModel(); // empty when unknown
DeviceTier deviceTierOf(std::string_view model);
DeviceTier deviceTier();
const char* deviceTierName(DeviceTier tier);
bool isPhoneDevice();

} // namespace vyr::platform
