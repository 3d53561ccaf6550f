// Which picture stands for an object without a model. Pictures drawn for the flat view of the older game look
// wrong here, so they are used only where that is wanted.
#include "formats/data/templates.h"
#include "render/sprites/art_pack.h"
#include "render3d/core/scene3d.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>

namespace vyr::render3d {

namespace {

// Packs what was logged into one number: the form from bit 48 up, two letters of the kind below
// it, twice the type in the lower 32 bits. Form 3 of type 5 ends in 10. The kind needs at least
// one letter, as two bytes are read.
std::uint64_t noteKey(int form, const char* kind, int type) {
    return static_cast<std::uint64_t>(form) << 48 |
           static_cast<std::uint64_t>(static_cast<unsigned char>(kind[0])) << 40 |
           static_cast<std::uint64_t>(static_cast<unsigned char>(kind[1])) << 32 |
           static_cast<std::uint32_t>(2 * type);
}

} // namespace

const render::Sprite* Scene3D::objectSprite(int frame, int colour, const Object& object) {
    // Read once, at the first call.
    static const bool allowOriginal = isOne("VYR_3D_ORIGINAL_FALLBACK");
    if (frame < 0) return nullptr;
    // True only when the set did not hold the key yet, so each message appears once for a name and
    // type, however often the object is drawn.
    const auto firstTime = [&](int form) {
        return noted_.insert(noteKey(form, object.name, object.type)).second;
    };
    const bool isBuilding = object.kind == 'b';
    // A function, so that the name is put together only when a message needs it.
    const auto typeName = [&] {
        return std::string(isBuilding ? templates_.buildingName(object.type)
                                      : templates_.unitName(object.type));
    };
    if (originalSprites && view_.hook && view_.hook->originalFallback()) { // a disc that cannot be read, too
        if (firstTime(3))
            SDL_Log("3D fallback: %s %d %s: no PS1 model, billboard of the original sprite (frame %d)",
                    object.name, object.type, typeName().c_str(), frame);
        return originalSprites->get(frame, colour);
    }
    // Buildings are ruled out before the unit's template is looked up, because their type number
    // counts in another table.
    if (options_->originalInfantry && originalSprites && !isBuilding &&
        templates_.unit(object.type).isInfantry)
        return originalSprites->get(frame, colour);

    const bool inPack = sprites_.pack && sprites_.pack->hasFrame(frame);
    const render::ModArt* campaign = sprites_.pack ? sprites_.pack->modArt : nullptr;
    // The campaign is asked only for frames the pack lacks, so a redesigned frame wins.
    const bool own = !inPack && campaign && campaign->ownsPicture(frame, isBuilding, object.type);
    if (firstTime(inPack ? 1 : 0))
        SDL_Log("3D fallback: %s %d %s: no model, %s (frame %d)", object.name, object.type,
                typeName().c_str(),
                inPack          ? "billboard of the redesigned art-pack frame"
                : own           ? "billboard of the campaign's own sprite"
                : allowOriginal ? "ORIGINAL sprite (VYR_3D_ORIGINAL_FALLBACK)"
                                : "no redesigned frame - not drawn",
                frame);
    // Null means that the object gets no picture, which is what the last of the messages above
    // says.
    return inPack || own || allowOriginal ? sprite(frame, colour) : nullptr;
}

// Only logs and changes nothing drawn. Form 4 keeps these keys apart from those of objectSprite()
// in the same set.
void Scene3D::noteOriginalArt(const char* kind, int type, int frame) {
    const render::ArtPack* pack = sprites_.pack;
    if (frame < 0 || (pack && (pack->hasFrame(frame) || (pack->modArt && pack->modArt->ownsFrame(frame)))))
        return;
    if (noted_.insert(noteKey(4, kind, type)).second)
        SDL_Log("3D original art: %s %d (frame %d, not in the art pack)", kind, type, frame);
}

} // namespace vyr::render3d
