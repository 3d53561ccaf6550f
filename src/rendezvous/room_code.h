// How players name an online room to each other: "EU-ABCDEF", or a link with it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace corvane {

// None of them looks like a digit.
inline constexpr std::string_view kRoomCodeAlphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ";
inline constexpr std::size_t kRoomCodeSize = 6;

std::string makeRoomCode(std::uint64_t number);
// As the server knows them; empty when the text is none.
std::string normalizeRoomCode(std::string_view text);
std::string normalizeRegion(std::string_view text);

// What a player typed or pasted. The region may stay empty.
bool parseRoomCode(std::string_view text, std::string& region, std::string& code);
bool parseInvite(std::string_view text, std::string& region, std::string& code, std::string& server);

std::string displayRoomCode(const std::string& region, const std::string& code);
std::string makeInviteLink(const std::string& code, const std::string& server);

// 0: no password. It keeps the password itself off the wire, and is no secret of its own.
std::uint64_t passwordHash(std::string_view password);

} // namespace corvane
