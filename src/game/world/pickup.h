// How far an airlift is: the values of PickupRequest::state.
#pragma once

namespace vyr::game::pickup {

inline constexpr int Free = 0;
inline constexpr int Requested = 1;
inline constexpr int Taken = 2;
inline constexpr int Finished = 3;
inline constexpr int Hanging = 4; // under the carryall

} // namespace vyr::game::pickup
