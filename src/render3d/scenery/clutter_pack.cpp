// The pack: clutter.ini names pictures ("layer INDEX FILE KIND") and meshes ("piece NAME LAYER CLASS
// HEIGHT").
#include "formats/text/text_tools.h"
#include "render/sprites/art_pack.h"
#include "render3d/core/picture_file.h"
#include "render3d/core/switches.h"
#include "render3d/models/gltf_import.h"
#include "render3d/scenery/ground_clutter.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <bit>
#include <filesystem>
#include <map>
#include <sstream>

namespace fs = std::filesystem;

namespace vyr::render3d {

namespace {

// Must equal the texture's size in the drawing code, which copies each layer as a full square of
// this size.
constexpr int kLayerSize = 512;
// In the order of Class, since a name's position here becomes the value of the class.
constexpr std::array<std::string_view, GroundClutter::kClasses> kClassNames{
    "pebble", "gravel", "slab", "tuft", "boulder", "rubble", "shrub", "deadwood", "scrap"};

// With an error code, a folder that can't be read counts as having no pack instead of throwing.
bool hasPack(const fs::path& folder) {
    std::error_code ignored;
    return fs::is_regular_file(folder / "clutter.ini", ignored);
}

// Packs come from elsewhere; they name files of their own folder only.
bool staysInside(const fs::path& name) {
    // "rocks/a.glb" passes; "../a.glb" and "rocks/../a.glb" don't.
    return name.is_relative() &&
           std::ranges::none_of(name, [](const fs::path& part) { return part == ".."; });
}

} // namespace

GroundClutter::GroundClutter() = default;

// A folder chosen by the switch is final: if it holds no pack the answer is empty and the usual
// folders aren't searched. Otherwise the first folder with a pack wins.
std::string GroundClutter::packDir() {
    if (const std::string_view chosen = switchText("VYR_CLUTTER_PACK"); !chosen.empty())
        return hasPack(chosen) ? std::string(chosen) : std::string();
    for (const std::string& dir : render::ArtPack::searchDirs())
        if (const fs::path pack = fs::path(dir) / "ground-clutter" / "clutter"; hasPack(pack))
            return pack.string();
    return {};
}

// Reads all lines first and only then matches pieces with layers, so the two may stand in any
// order in the file. An empty folder gives an empty text and leaves only the spice pieces.
bool GroundClutter::load(const std::string& folder) {
    const std::uint64_t start = SDL_GetTicksNS();
    std::istringstream text(
        folder.empty() ? "" : formats::readText((fs::path(folder) / "clutter.ini").string()).value_or(""));
    for (std::string line; std::getline(text, line);) {
        std::istringstream values(line);
        std::string keyword, word;
        values >> keyword;
        if (keyword == "layer") {
            int index = -1;
            std::string image;
            values >> index >> image >> word;
            if (index >= 0 && index < static_cast<int>(kLayers))
                readLayer(folder, static_cast<std::size_t>(index), image, word);
        } else if (keyword == "piece") {
            Type type;
            values >> type.name >> type.layer >> word;
            const auto named = std::ranges::find(kClassNames, word);
            // The height is optional: "piece a 0 slab" keeps the default of Type, "piece a 0 slab
            // 0.4" sets 0.4.
            if (float ratio = 0; !(values >> std::ws).eof()) {
                values >> ratio;
                type.heightRatio = ratio;
            }
            // A bad line costs only that piece. The limit on types matters because a type's index
            // is kept in a std::uint8_t.
            if (named == kClassNames.end() || type.layer < 0 || type.layer >= static_cast<int>(kLayers) ||
                types.size() >= kMostTypes)
                continue;
            type.pieceClass = static_cast<Class>(named - kClassNames.begin());
            readPiece(folder, std::move(type));
        }
    }

    std::size_t usable = 0;
    for (std::size_t i = 0; i < types.size(); ++i) {
        // A type whose layer got no picture stays in types, so that the indices don't shift, but
        // is missing from classTypes_ and so isn't picked for placing.
        if (layers_[static_cast<std::size_t>(types[i].layer)].pixels.empty()) continue;
        classTypes_[static_cast<std::size_t>(types[i].pieceClass)].push_back(static_cast<std::uint8_t>(i));
        ++usable;
    }
    // Without one usable type the whole pack is dropped, meshes included, so that the spice pieces
    // start from empty lists.
    if (usable == 0 || layerCount == 0) {
        types.clear();
        vertices_.clear();
        indices_.clear();
        for (auto& list : classTypes_) list.clear();
        for (Layer& layer : layers_) layer.pixels.clear();
        layerCount = 0;
    }
    if (!folder.empty())
        SDL_Log("3D: ground clutter pack %s: %d piece types (%zu vertices, %zu triangles), %d texture layers "
                "in %.0f ms",
                folder.c_str(), static_cast<int>(usable), vertices_.size(), indices_.size() / 3, layerCount,
                static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    // Comes after the clean-up, which would otherwise throw these pieces out too.
    addSpicePieces();
    return !types.empty() && layerCount > 0;
}

void GroundClutter::readLayer(const std::string& folder, std::size_t index, const std::string& image,
                              const std::string& kind) {
    const std::vector<std::uint8_t> picture = staysInside(image)
                                                  ? readPicture(fs::path(folder) / image, kLayerSize, 4)
                                                  : std::vector<std::uint8_t>();
    // The layer stays as it was, and without pixels its pieces count as unusable.
    if (picture.empty()) {
        SDL_Log("3D: ground clutter: cannot read %s", image.c_str());
        return;
    }
    Layer& layer = layers_[index];
    // A later line with the same index replaces the picture instead of adding to it.
    layer.pixels.clear();
    double sum = 0;
    for (std::size_t i = 0; i < picture.size(); i += 4) {
        const std::uint8_t* p = &picture[i];
        // Red goes in the lowest byte and alpha is always full: 10, 20, 30 becomes 0xff1e140a.
        layer.pixels.push_back(p[0] | static_cast<std::uint32_t>(p[1]) << 8 |
                               static_cast<std::uint32_t>(p[2]) << 16 | 0xff000000u);
        sum += 0.299 * p[0] + 0.587 * p[1] + 0.114 * p[2];
    }
    // The mean brightness from 0 to 1; an even grey of 128 gives about 0.5.
    layer.luma = static_cast<float>(sum / (kLayerSize * kLayerSize) / 255);
    layer.kind = kind == "wood"    ? LayerKind::Wood
                 : kind == "plant" ? LayerKind::Plant
                 : kind == "metal" ? LayerKind::Metal
                                   : LayerKind::Default;
    // The highest index plus one, not a count of pictures: layers 0 and 3 alone give 4.
    layerCount = std::max(layerCount, static_cast<int>(index) + 1);
}

// Appends one mesh to the shared lists and reports its run of indices. If loading fails it returns
// before touching them.
bool GroundClutter::readMesh(const std::string& path, std::uint32_t& first, std::uint32_t& count,
                             std::string& error) {
    Model3D model;
    if (!loadGltfModel(path, {}, model, error)) return false;
    first = static_cast<std::uint32_t>(indices_.size());
    // Known only within this mesh. The key is the vertex's eight floats bit for bit, so only exact
    // doubles are merged: two triangles forming a flat square come as six vertices and leave four,
    // with six indices.
    std::map<std::array<std::uint32_t, 8>, std::uint32_t> known;
    for (const formats::MeshPart* part : {&model.body, &model.turret})
        for (const formats::MeshVertex& from : part->vertices) {
            // Brings positions from world units to cells: 64 becomes 2.
            const Vertex vertex{from.position * (1.0f / 32), from.normal, from.uv};
            const auto [at, added] = known.try_emplace(std::bit_cast<std::array<std::uint32_t, 8>>(vertex),
                                                       static_cast<std::uint32_t>(vertices_.size()));
            if (added) vertices_.push_back(vertex);
            indices_.push_back(at->second);
        }
    count = static_cast<std::uint32_t>(indices_.size()) - first;
    return true;
}

// Reads the full mesh, then the simpler one. Without the full mesh the piece is dropped; without
// the simpler one both details share the full mesh.
void GroundClutter::readPiece(const std::string& folder, Type type) {
    for (const std::size_t detail : {0, 1}) {
        const std::string file = type.name + (detail == 0 ? ".glb" : "_lod1.glb");
        // Stands for the case where staysInside() refuses the name and readMesh() isn't called to
        // set an error.
        std::string error = "not in the pack's folder";
        if (staysInside(file) && readMesh((fs::path(folder) / file).string(), type.firstIndex[detail],
                                          type.indexCount[detail], error))
            continue;
        if (detail == 0 || type.indexCount[0] == 0) {
            SDL_Log("3D: ground clutter: %s: %s", file.c_str(), error.c_str());
            return;
        }
        type.firstIndex[1] = type.firstIndex[0];
        type.indexCount[1] = type.indexCount[0];
    }
    // A mesh that loads but has no triangles adds no type.
    if (type.indexCount[0] > 0) types.push_back(std::move(type));
}

} // namespace vyr::render3d
