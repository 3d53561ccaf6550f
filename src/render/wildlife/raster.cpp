/*
 * Draws a triangle mesh in software into a small picture with four bytes per pixel, either lit and
 * with a soft shadow or as the shadow alone. For a lit picture, body measures a box round the
 * projected points, has shade colour the vertices, fills a grid several times finer than the
 * picture with a depth test, and averages it down. Both kinds of picture get their shadow from
 * castShadow, which flattens the mesh along the sunlight and blurs it. The buffers are members
 * used again by the next call, and a Sprite points into image_, so it must be used before the next
 * picture is made.
 */
#include "render/wildlife/raster.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

using namespace wild;

namespace {

struct P2 {
    float x, y;
};

// Calls pixel(index, u, v, w) with the three corners' weights for every sample inside the triangle. Samples
// on a shared edge belong to both triangles.
template<class PixelFn> void rasterise(P2 a, P2 b, P2 c, int w, int h, PixelFn&& pixel) {
    // Twice the signed area, whose sign tells the winding. Dividing by it makes the weights
    // positive inside for either winding, and slivers are left out before that division.
    const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (std::abs(area) < 1e-7f) return;
    const auto lowest = [](float p, float q, float r) {
        return std::max(static_cast<int>(std::min(std::min(p, q), r)), 0); // below 0 it is 0 anyway
    };
    const auto highest = [](float p, float q, float r, int end) {
        return std::min(static_cast<int>(std::max(std::max(p, q), r)), end - 1);
    };
    const int x0 = lowest(a.x, b.x, c.x), x1 = highest(a.x, b.x, c.x, w), y0 = lowest(a.y, b.y, c.y),
              y1 = highest(a.y, b.y, c.y, h);
    // The weights of b and c change evenly along a row.
    const float scale = 1 / area, stepB = (c.y - a.y) * scale, stepC = -(b.y - a.y) * scale;
    for (int y = y0; y <= y1; ++y) {
        // Samples lie at the middle of their cells. For corners (0,0), (4,0) and (0,4), the first
        // sample is at (0.5, 0.5) and gets v = 0.125, q = 0.125 and u = 0.75.
        const float py = static_cast<float>(y) + 0.5f - a.y;
        const float rowB = -py * (c.x - a.x) * scale, rowC = py * (b.x - a.x) * scale;
        const auto row = static_cast<std::size_t>(y) * static_cast<std::size_t>(w);
        for (int x = x0; x <= x1; ++x) {
            const float px = static_cast<float>(x) + 0.5f - a.x;
            const float v = rowB + px * stepB, q = rowC + px * stepC, u = 1 - v - q;
            // The small tolerance keeps rounding from leaving gaps along an edge that two
            // triangles share.
            if (v < -1e-5f || q < -1e-5f || u < -1e-5f) continue;
            pixel(row + static_cast<std::size_t>(x), u, v, q);
        }
    }
}

template<class TriangleFn> void eachTriangle(const WildMesh& mesh, TriangleFn&& triangle) {
    // Adding to i rather than subtracting from the size keeps an empty mesh from wrapping round
    // below zero. One or two leftover indices are ignored.
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
        triangle(mesh.indices[i], mesh.indices[i + 1], mesh.indices[i + 2]);
}

std::uint8_t byteOf(float value) {
    // The clamp has to come before the cast, because converting a float outside the byte's range
    // is undefined. Fractions are cut off.
    return static_cast<std::uint8_t>(std::clamp(value, 0.0f, 255.0f));
}

// Twice a running mean along the rows and one along the columns, which falls off softly.
void blur(std::vector<float>& image, std::vector<float>& scratch, int w, int h, int radius) {
    if (w < 2 || h < 2 || radius <= 0) return;
    const auto row = static_cast<std::size_t>(w);
    // The extra row at the end holds the column sums. The pointer to it is taken after the resize,
    // which may move the buffer.
    scratch.resize(image.size() + row);
    float* const sums = scratch.data() + image.size(); // of each column
    const float share = 1 / static_cast<float>(2 * radius + 1);
    for (int pass = 0; pass < 2; ++pass) {
        for (int y = 0; y < h; ++y) {
            const float* from = &image[static_cast<std::size_t>(y) * row];
            float* to = &scratch[static_cast<std::size_t>(y) * row];
            float sum = 0;
            // Places beyond the edge repeat the edge value, so the window has 2 * radius + 1
            // values there too and the borders do not darken.
            for (int i = -radius; i <= radius; ++i) sum += from[std::clamp(i, 0, w - 1)];
            for (int x = 0; x < w; ++x) {
                to[x] = sum * share;
                // The sum slides on by one value in and one out, so the cost does not grow with
                // the radius. With radius 1, the row 0 0 3 0 becomes 0 1 1 1.
                sum += from[std::min(x + radius + 1, w - 1)] - from[std::max(x - radius, 0)];
            }
        }
        const auto line = [&](int y) {
            return &scratch[static_cast<std::size_t>(std::clamp(y, 0, h - 1)) * row];
        };
        std::fill(sums, sums + row, 0.0f);
        for (int i = -radius; i <= radius; ++i)
            for (std::size_t x = 0; x < row; ++x) sums[x] += line(i)[x];
        // The same sliding sum down the columns, a whole row at a time. It reads scratch and
        // writes image, so the rows still needed are not overwritten and the next pass finds its
        // input in image.
        for (int y = 0; y < h; ++y) {
            float* to = &image[static_cast<std::size_t>(y) * row];
            const float *in = line(y + radius + 1), *out = line(y - radius);
            for (std::size_t x = 0; x < row; ++x) {
                to[x] = sums[x] * share;
                sums[x] += in[x] - out[x];
            }
        }
    }
}

int blurPixels(float radius, float scale) {
    return std::max(static_cast<int>(std::lround(radius * scale)), 1);
}

} // namespace

void WildRaster::shadowSlope(const WildView& view, float& dx, float& dz) {
    // How far a shadow moves for each unit of height, away from the sun. The least height keeps a
    // setting sun from dividing by zero, and the reach shortens long shadows without turning them:
    // for a sun of (0.6, 0.3, 0) and a reach of 1.5, x is 2, share 0.75 and dx -1.5.
    const float height = std::max(view.sun.y, 0.05f), x = view.sun.x / height, z = view.sun.z / height;
    const float distance = std::hypot(x, z);
    const float share = distance > view.shadowReach ? view.shadowReach / distance : 1;
    dx = -x * share;
    dz = -z * share;
}

void WildRaster::Box::add(float x, float y) {
    x0 = std::min(x0, x);
    x1 = std::max(x1, x);
    y0 = std::min(y0, y);
    y1 = std::max(y1, y);
}

bool WildRaster::Box::close(float fracX, float fracY, int margin, int maxSize) {
    // Also refuses what is no number or beyond all pictures.
    const auto limit = static_cast<float>(maxSize);
    // Written as what must hold, because comparisons with a NaN are false and so end in a refusal.
    // A box whose ends are the wrong way round is refused too.
    if (!(x1 - x0 >= 0 && x1 - x0 < limit && y1 - y0 >= 0 && y1 - y0 < limit)) return false;
    // With x from -3.2 to 4.6, a fraction of 0.5 and a margin of 2, left is -5 and the width 13,
    // then 14 after the extra column. As 13 had to be below maxSize, the final width cannot exceed
    // it.
    left = static_cast<int>(std::floor(x0 + fracX)) - margin;
    top = static_cast<int>(std::floor(y0 + fracY)) - margin;
    width = static_cast<int>(std::ceil(x1 + fracX)) + margin - left;
    height = static_cast<int>(std::ceil(y1 + fracY)) + margin - top;
    if (width <= 0 || width >= maxSize || height <= 0 || height >= maxSize) return false;
    ++width;
    ++height;
    return true;
}

// Light from the sun that reaches a little round the edge, from the sky, from the front, and along the rim.
void WildRaster::shade(const WildMesh& mesh, const WildView& view) {
    const V3 eye{0, std::sin(view.tilt), std::cos(view.tilt)};
    light_ = unit({view.sun.x, std::max(view.sun.y, 0.12f), view.sun.z});
    // Light and eye directions are the same for the whole mesh, so one half vector serves all
    // vertices. The least length avoids a division by zero when the two directions cancel out.
    half_ = light_ + eye;
    half_ = half_ * (1 / std::max(length(half_), 1e-4f));
    specular_ = view.specular;
    const V3 front = V3{1, 2, 4} * (1 / std::sqrt(21.0f));
    // The light that falls on level ground. Dividing by it below sets the brightness of the mesh
    // in relation to its surroundings, not to the absolute strength of the light.
    const float whole = view.diffuse * light_.y + view.ambient;

    const auto lit = [&](V3 n, const Paint& paint) {
        // The light reaches past the edge: a surface side-on to the sun still gets 0.22 / 1.22,
        // about 0.18, and it ends at a dot product of -0.22.
        const float sun = clamp01((dot(n, light_) + 0.22f) / 1.22f) * view.diffuse;
        const float sky = (0.74f + 0.26f * n.y) * view.ambient;
        const float fillIn = std::max(dot(n, front), 0.0f) * view.fillLight;
        const float edge = 1 - clamp01(dot(n, eye));
        const float rim = edge * edge * edge * view.rimLight * clamp01(0.45f + 0.55f * n.y);
        float shine = 0;
        // A gloss from 0.3 up is left to fill, which adds the highlight for each sample. The two
        // limits must stay equal, or a highlight is added twice or lost.
        if (paint.gloss > 0.1f && paint.gloss < 0.3f && dot(n, light_) > 0)
            shine = std::pow(std::max(dot(n, half_), 0.0f), 90 * paint.gloss * paint.gloss + 6) *
                    paint.gloss * 0.75f * view.specular;
        const V3 colour =
            (paint.colour * ((sun + sky) / whole + fillIn + rim) + V3{shine, shine, shine}) * 255;
        return V3{std::min(colour.x, 255.0f), std::min(colour.y, 255.0f), std::min(colour.z, 255.0f)};
    };
    vertices_.resize(mesh.vertices.size());
    for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
        const WildVertex& v = mesh.vertices[i];
        // A vertex can belong to a sheet seen from behind, so both sides are lit here and fill
        // chooses between them for each triangle.
        vertices_[i].front = lit(v.normal, v.paint);
        vertices_[i].back = lit(v.normal * -1, v.paint);
    }
}

// Needs the colours from shade as well as the positions, depths and heights that body writes into
// vertices_ afterwards.
void WildRaster::fill(const WildMesh& mesh, int w, int h, bool groundClip) {
    eachTriangle(mesh, [&](std::uint32_t i0, std::uint32_t i1, std::uint32_t i2) {
        const Vertex &a = vertices_[i0], &b = vertices_[i1], &c = vertices_[i2];
        if (groundClip && a.height < 0 && b.height < 0 && c.height < 0) return;
        const WildVertex &ma = mesh.vertices[i0], &mb = mesh.vertices[i1], &mc = mesh.vertices[i2];
        // Picture y grows downwards, so a triangle that faces the viewer has a negative area here.
        const bool towardsUs = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x) < 0;
        const V3 &ca = towardsUs ? a.front : a.back, &cb = towardsUs ? b.front : b.back,
                 &cc = towardsUs ? c.front : c.back;
        const bool shiny = std::max({ma.paint.gloss, mb.paint.gloss, mc.paint.gloss}) >= 0.3f;
        rasterise({a.x, a.y}, {b.x, b.y}, {c.x, c.y}, w, h, [&](std::size_t at, float u, float v, float q) {
            const float depth = a.depth * u + b.depth * v + c.depth * q;
            // A larger depth is nearer to the viewer, and at equal depth the triangle drawn first
            // stays.
            if (depth <= depth_[at]) return;
            // The ground test comes before the depth is stored; otherwise a buried sample would
            // hide a visible one behind it.
            if (groundClip && a.height * u + b.height * v + c.height * q < 0) return;
            depth_[at] = depth;
            covered_[at] = 1;
            V3 colour = ca * u + cb * v + cc * q;
            if (shiny) {
                // Mixed normals are shorter than 1, so the length is divided out before the power.
                // The colour already runs to 255, hence the same factor for the shine.
                V3 n = ma.normal * u + mb.normal * v + mc.normal * q;
                if (!towardsUs) n = n * -1;
                const float size = length(n), towards = dot(n, half_);
                if (size > 1e-4f && towards > 0 && dot(n, light_) > 0) {
                    const float gloss = ma.paint.gloss * u + mb.paint.gloss * v + mc.paint.gloss * q;
                    const float shine =
                        std::pow(towards / size, 90 * gloss * gloss + 6) * gloss * 0.75f * specular_ * 255;
                    colour += {shine, shine, shine};
                }
            }
            colour_[3 * at] = byteOf(colour.x);
            colour_[3 * at + 1] = byteOf(colour.y);
            colour_[3 * at + 2] = byteOf(colour.z);
        });
    });
}

void WildRaster::castShadow(const WildMesh& mesh, const WildView& view, float floorY, float fracX,
                            float fracY, const Box& box, int n, int blurRadius) {
    float dx = 0, dz = 0;
    shadowSlope(view, dx, dz);
    const float flat = std::sin(view.tilt);
    const int w = box.width * n, h = box.height * n;
    mask_.assign(static_cast<std::size_t>(w) * static_cast<std::size_t>(h), 0);
    const auto place = [&](const V3& p) {
        // Points below floorY are treated as if they lay on it. The loops in body and shadow that
        // measure the box flatten their points in the same way, so the shadow fits into it.
        const float height = std::max(p.y, floorY);
        return P2{((p.x + dx * height) * view.scale + fracX - static_cast<float>(box.left)) *
                      static_cast<float>(n),
                  ((p.z + dz * height) * flat * view.scale + fracY - static_cast<float>(box.top)) *
                      static_cast<float>(n)};
    };
    eachTriangle(mesh, [&](std::uint32_t i0, std::uint32_t i1, std::uint32_t i2) {
        const V3 &a = mesh.vertices[i0].pos, &b = mesh.vertices[i1].pos, &c = mesh.vertices[i2].pos;
        if (view.groundClip && a.y < 0 && b.y < 0 && c.y < 0) return;
        // The mask is only set, not added to, so overlapping parts of the mesh do not make the
        // shadow darker.
        rasterise(place(a), place(b), place(c), w, h,
                  [&](std::size_t at, float, float, float) { mask_[at] = 1; });
    });
    shadowCover_.resize(static_cast<std::size_t>(box.width) * static_cast<std::size_t>(box.height));
    const float share = 1 / static_cast<float>(n * n);
    for (int y = 0; y < box.height; ++y) {
        for (int x = 0; x < box.width; ++x) {
            int set = 0;
            for (int j = 0; j < n; ++j) {
                const std::uint8_t* row = &mask_[static_cast<std::size_t>((y * n + j) * w + x * n)];
                for (int i = 0; i < n; ++i) set += row[i];
            }
            shadowCover_[static_cast<std::size_t>(y * box.width + x)] = static_cast<float>(set) * share;
        }
    }
    // The blur works on whole pixels after the samples are averaged, so its radius does not depend
    // on n.
    blur(shadowCover_, blurScratch_, box.width, box.height, blurRadius);
}

bool WildRaster::body(const WildMesh& mesh, const WildView& view, float fracX, float fracY, Sprite& sprite,
                      int maxSize) {
    // Cleared first, so a caller that gets false has an empty sprite and no pointer to an older
    // picture.
    sprite = {};
    if (mesh.vertices.empty() || mesh.indices.size() < 3 || view.scale <= 0) return false;
    const bool shadowed = view.shadowStrength > 0.001f;
    const float s = std::sin(view.tilt), c = std::cos(view.tilt);
    float dx = 0, dz = 0;
    shadowSlope(view, dx, dz);
    Box box;
    for (const WildVertex& v : mesh.vertices) {
        if (view.groundClip && v.pos.y < -0.5f) continue;
        const float y = view.groundClip ? std::max(v.pos.y, 0.0f) : v.pos.y, height = std::max(v.pos.y, 0.0f);
        // Height moves a point up the picture by the cosine of the tilt, and z moves it down by
        // the sine. A shadow point lies on the ground, so it has no height term.
        box.add(v.pos.x * view.scale, (v.pos.z * s - y * c) * view.scale);
        if (shadowed) box.add((v.pos.x + dx * height) * view.scale, (v.pos.z + dz * height) * s * view.scale);
    }
    const int blurRadius = shadowed ? blurPixels(view.shadowBlur, view.scale) : 0;
    // Two blur passes spread the shadow by up to twice the radius, so the margin must hold that
    // much and a little more: a radius of 3 gives 8.
    if (!box.close(fracX, fracY, 2 * blurRadius + 2, maxSize)) return false;

    // Small pictures need more samples for each pixel.
    const int size = std::max(box.width, box.height), n = size < 27 ? 4 : size < 77 ? 3 : 2;
    const int w = box.width * n, h = box.height * n;
    const auto samples = static_cast<std::size_t>(w) * static_cast<std::size_t>(h);
    // shade gives vertices_ its size, so it must run before the loop that fills in the positions.
    shade(mesh, view);
    for (std::size_t i = 0; i < vertices_.size(); ++i) {
        const V3 p = mesh.vertices[i].pos;
        Vertex& v = vertices_[i];
        v.x = (p.x * view.scale + fracX - static_cast<float>(box.left)) * static_cast<float>(n);
        v.y =
            ((p.z * s - p.y * c) * view.scale + fracY - static_cast<float>(box.top)) * static_cast<float>(n);
        v.depth = p.z * c + p.y * s;
        v.height = p.y;
    }
    // Depth and cover are reset for each picture. The colours keep their old values, as they are
    // read only where covered_ is set.
    depth_.assign(samples, -1e30f);
    covered_.assign(samples, 0);
    colour_.resize(3 * samples);
    fill(mesh, w, h, view.groundClip);
    if (shadowed) castShadow(mesh, view, 0, fracX, fracY, box, n, blurRadius);

    const auto pixels = static_cast<std::size_t>(box.width) * static_cast<std::size_t>(box.height);
    image_.assign(4 * pixels, 0);
    const float share = 1 / static_cast<float>(n * n);
    for (int y = 0; y < box.height; ++y) {
        for (int x = 0; x < box.width; ++x) {
            int set = 0, sum[3] = {};
            for (int j = 0; j < n; ++j) {
                const auto row = static_cast<std::size_t>((y * n + j) * w + x * n);
                for (std::size_t at = row; at < row + static_cast<std::size_t>(n); ++at) {
                    if (!covered_[at]) continue;
                    ++set;
                    for (std::size_t k = 0; k < 3; ++k) sum[k] += colour_[3 * at + k];
                }
            }
            const auto to = static_cast<std::size_t>(y * box.width + x);
            const float cover = static_cast<float>(set) * share;
            const float shadowHere = shadowed ? clamp01(shadowCover_[to] * 1.15f) * view.shadowStrength : 0;
            // The body lies over the shadow, and the colour is stored without alpha multiplied in.
            // With a cover of 0.5, a shadow of 0.4 and a mean colour of 200, alpha is 0.7 and the
            // stored colour 200 * 0.5 / 0.7, or 142.
            const float alpha = cover + (1 - cover) * shadowHere;
            if (alpha <= 0.002f) continue;
            // The body's colour lies over a black shadow.
            for (std::size_t k = 0; k < 3 && set > 0; ++k)
                image_[4 * to + k] =
                    byteOf(static_cast<float>(sum[k]) * cover / (static_cast<float>(set) * alpha));
            image_[4 * to + 3] = static_cast<std::uint8_t>(std::lround(std::min(alpha, 1.0f) * 255));
        }
    }
    // left and top count from the mesh's origin, so their negatives tell where that origin lies
    // within the picture.
    sprite = {box.width, box.height, -box.left, -box.top, image_.data()};
    return true;
}

bool WildRaster::shadow(const WildMesh& mesh, const WildView& view, float floorY, float fracX, float fracY,
                        float strength, float blurRadius, Sprite& sprite, int maxSize) {
    sprite = {};
    if (mesh.vertices.empty() || mesh.indices.size() < 3 || strength <= 0.001f || view.scale <= 0)
        return false;
    float dx = 0, dz = 0;
    shadowSlope(view, dx, dz);
    const float flat = std::sin(view.tilt);
    Box box;
    for (const WildVertex& v : mesh.vertices) {
        const float height = std::max(v.pos.y, floorY);
        box.add((v.pos.x + dx * height) * view.scale, (v.pos.z + dz * height) * flat * view.scale);
    }
    const int radius = blurPixels(blurRadius, view.scale);
    if (!box.close(fracX, fracY, 2 * radius + 2, maxSize)) return false;
    // A copy with the ground clip off, so that parts below height 0 cast their shadow on floorY
    // too.
    WildView whole = view;
    whole.groundClip = false;
    // Up to 40000 pixels, such as 200 by 200, the shadow gets four samples per pixel; larger ones
    // get one, which limits the work.
    castShadow(mesh, whole, floorY, fracX, fracY, box, box.width * box.height <= 40000 ? 2 : 1, radius);
    // The colour bytes stay 0, so the picture is black and alpha alone carries the shadow.
    image_.assign(4 * shadowCover_.size(), 0);
    for (std::size_t i = 0; i < shadowCover_.size(); ++i)
        image_[4 * i + 3] = static_cast<std::uint8_t>(std::lround(clamp01(shadowCover_[i]) * strength * 255));
    sprite = {box.width, box.height, -box.left, -box.top, image_.data()};
    return true;
}

} // namespace vyr::render
