/*
 * Answers the calls for saves, replays, stamped orders and network starts by refusing them: nearly
 * all of these functions go straight to later(), which throws SaveError. A caller that already
 * catches SaveError for a damaged file therefore handles the refusal in the same way. Nothing is
 * touched before the throw, so a world, writer or stream passed in stays as it was. The
 * ReplayPlayer constructor and the three order functions at the end return normally.
 */
#include "game/computer/scripted_players.h"
#include "game/saves/replay.h"
#include "game/saves/save_file.h"
#include "game/world/world.h"
namespace vyr::game {
namespace {
// Since it is marked noreturn, functions that owe a value can end in this call without a return
// statement.
[[noreturn]] void later() {
    throw SaveError("saved games and replays are not available yet");
}
} // namespace
std::vector<u8> saveWorldState(const World&) {
    later();
}
void loadWorldState(World&, std::span<const u8>, u32) {
    later();
}
u64 worldStateHash(const World&) {
    later();
}
u64 worldSyncHash(const World&) {
    later();
}
u64 worldSyncHash(const World&, SaveWriter&) {
    later();
}
void writeSyncAndSnapshot(const World&, SaveWriter&, SaveWriter&) {
    later();
}
std::vector<u8> writeSaveFile(const SaveMeta&, const World&) {
    later();
}
std::vector<u8> writeCampaignSaveFile(const SaveMeta&) {
    later();
}
SaveMeta readSaveMeta(std::span<const u8>) {
    later();
}
SaveMeta readSaveFile(std::span<const u8>, std::span<const u8>&) {
    later();
}
std::vector<u8> encodeStart(const MpStart&) {
    later();
}
MpStart decodeStart(std::span<const u8>) {
    later();
}
void applyMpCampaign(World&, const MpStart&, const formats::TechPos*) {
    later();
}
bool applyMpRecord(World&, const MpRecord&) {
    later();
}
void runMpTick(World&, std::span<const MpRecord>, std::vector<Order>) {
    later();
}
std::vector<u8> encodeReplay(const Replay&) {
    later();
}
Replay decodeReplay(std::span<const u8>) {
    later();
}
// Keeps the address and makes no copy, so the replay must outlive the player. Construction
// succeeds; the refusal comes with step or endMatches.
ReplayPlayer::ReplayPlayer(const Replay& toPlay) : replay(&toPlay) {}
void ReplayPlayer::step(World&) {
    later();
}
bool ReplayPlayer::endMatches(const World&) const {
    later();
}
ReplayVerdict verifyReplay(World&, const Replay&) {
    later();
}
void writeOrder(SaveWriter&, const Order&) {
    later();
}
Order readOrder(SaveReader&) {
    later();
}
void writeStampedOrder(SaveWriter&, const StampedOrder&) {
    later();
}
StampedOrder readStampedOrder(SaveReader&) {
    later();
}
bool canonicalBefore(const StampedOrder&, const StampedOrder&) {
    later();
}
void sortCanonical(std::vector<StampedOrder>&) {
    later();
}
std::vector<u8> encodeOrders(std::span<const StampedOrder>) {
    later();
}
std::vector<StampedOrder> decodeOrders(std::span<const u8>) {
    later();
}
void OrderStream::add(StampedOrder) {
    later();
}
void OrderStream::add(std::span<const StampedOrder>) {
    later();
}
std::vector<Order> OrderStream::ordersFor(u32) const {
    later();
}
std::size_t OrderStream::size() const {
    later();
}
std::vector<StampedOrder> OrderStream::all() const {
    later();
}
void OrderStream::dropBefore(u32) {
    later();
}
std::vector<StampedOrder> OrderStamper::collect(World&) {
    later();
}
void stepWithStream(World&, const OrderStream&) {
    later();
}
// These three return instead of throwing, so a caller goes on with its tick and finds no orders
// added.
void scriptedOrders(World&, int, u32) {}
void mpScriptedOrders(World&, int, u32) {}
void coopPartnerOrders(World&, int, u32) {}
} // namespace vyr::game
