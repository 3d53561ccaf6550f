/*
 * Turns a solid into an indexed picture. The constructor of Picture turns and scales the faces,
 * measures the room that they and their shadow need, and draws them as triangles into a buffer of
 * samples finer than the pixels, where the nearest sample wins. finished() then gathers the
 * samples into pixels, burns them if the view asks for damage, sharpens them and looks up their
 * palette indices. The samples keep sunlight apart from skylight, because whether the sun reaches
 * a point is decided when pixels are gathered, with the help of a light map.
 */
#include "sampledata/art/render.h"

#include "sampledata/art/finish.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/triangle.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sampledata {

namespace {

// 4 x 4, so 16 samples to a pixel; resolve() counts them to decide whether a pixel is covered.
constexpr int kFine = 4; // samples of a pixel in each direction

// kSun is (kSunX, kSunY, 1) divided by the root of 1.5. Change them together, or the shading of
// faces won't agree with the shadows they throw.
constexpr double kSunX = -0.5, kSunY = -0.5; // the sun's light comes from (x, y, 1)
constexpr Vec kSun{-0.408, -0.408, 0.816};   // the same, of length 1
constexpr Vec kSky{-0.33, 0.76, 0.56};       // the lighter part of the sky, behind who looks
constexpr double kAmbient = 0.29, kSunlight = 0.55, kSkylight = 0.44;

// A depth of -1e9 means that nothing was drawn here; resolve() tests for less than -1e8. Larger
// depths are nearer to who looks.
struct Sample {
    float depth = -1e9f;
    float dim = 0, sun = 0; // light of the sky, and of the sun where nothing stands in its way
    Finish finish = Finish::House;
};

// The order of the kinds counts: comparisons with House tell pixels of the solid from Empty and
// Shadow.
struct Pixel {
    enum Kind : std::uint8_t { Empty, Shadow, House, Coloured } kind = Empty;
    double red = 0, green = 0, blue = 0; // of House: red alone, its light
};

struct Corner {
    double x, y, depth, dim, sun;
};

class Picture {
public:
    Picture(const Solid& solid, const View& view);
    Frame finished();

private:
    Vec placed(Vec point) const { return turned(point, view_.facing) * view_.zoom; }
    Corner seen(const Face& face, std::size_t corner) const;
    void draw(const Corner& a, const Corner& b, const Corner& c, const Face& face);
    Pixel resolve(int x, int y) const;
    void burn(Pixel& pixel, int x, int y) const;
    void sharpen();

    // A reference, so the view has to live until finished() is done.
    const View& view_;
    // Must stay before sunlight_: members are set up in the order of their declaration, and the
    // light map is made from this solid.
    Solid turned_;
    LightMap sunlight_;
    int left_ = 0, top_ = 0, width_ = 0, height_ = 0; // pixels
    std::vector<Sample> samples_;
    std::vector<Pixel> pixels_;
};

Solid turnedSolid(const Solid& solid, const View& view) {
    Solid result = solid;
    result.turn(view.facing);
    result.scale(view.zoom);
    return result;
}

// What is cut off throws no shadow; a lid lies on the rest.
std::vector<Face> belowCut(const std::vector<Face>& faces, double cutAbove) {
    std::vector<Face> result = faces;
    for (Face& face : result) {
        // Other corners above the cut are pressed down to it: with a cut at 10 a corner at 14 goes
        // to 10, and a face wholly above becomes flat. resolve() knows blockers at that height by
        // this.
        if (face.standsAlone) continue;
        for (Vec& corner : face.corners) corner.z = std::min(corner.z, cutAbove);
    }
    return result;
}

// A cutAbove below 1e8 means that there is a cut. The bounds start with the origin and one pixel,
// so even a solid without faces gets a picture of 3 x 3.
Picture::Picture(const Solid& solid, const View& view)
    : view_(view), turned_(turnedSolid(solid, view)),
      sunlight_(view.cutAbove < 1e8 ? belowCut(turned_.outline(), view.cutAbove) : turned_.outline(), kSunX,
                kSunY, 2) {
    double left = 0, right = 1, top = 0, bottom = 1;
    for (const Face& face : turned_.faces) {
        for (const Vec& corner : face.corners) {
            const double y = corner.y * view.flatness - corner.z * view.tallness;
            left = std::min(left, corner.x);
            right = std::max(right, corner.x);
            top = std::min(top, y);
            bottom = std::max(bottom, y);
            if (!view.shadow) continue;
            // Shadows fall to the right and down, as the sun stands at the upper left: a corner 10
            // high throws its shadow 5 further in x and y. The left and upper bounds need no such
            // room.
            right = std::max(right, corner.x - kSunX * corner.z);
            bottom = std::max(bottom, (corner.y - kSunY * corner.z) * view.flatness);
        }
    }
    left_ = static_cast<int>(std::floor(left)) - 1;
    top_ = static_cast<int>(std::floor(top)) - 1;
    width_ = static_cast<int>(std::ceil(right)) + 1 - left_;
    height_ = static_cast<int>(std::ceil(bottom)) + 1 - top_;
    samples_.resize(static_cast<std::size_t>(width_ * kFine) * static_cast<std::size_t>(height_ * kFine));
    // Not of length 1, which is enough since just the sign of the product is used.
    const Vec towardsViewer{0, view.tallness, view.flatness};
    for (const Face& face : turned_.faces) {
        const Vec normal = face.normals[0] + face.normals[1] + face.normals[2] + face.normals[3];
        // Faces turned away are skipped, but not with a cut, because then one can look inside and
        // see the backs of the walls.
        if (dot(normal, towardsViewer) <= 0 && view.cutAbove > 1e8) continue;
        const Corner corners[4] = {seen(face, 0), seen(face, 1), seen(face, 2), seen(face, 3)};
        draw(corners[0], corners[1], corners[2], face);
        draw(corners[0], corners[2], corners[3], face);
    }
}

// Gives a corner its place in samples, its depth and its light; draw() blends these over the
// triangle. Screen height and depth are both mixtures of y and z, from which y and z can be found
// again later.
Corner Picture::seen(const Face& face, std::size_t corner) const {
    const Vec &at = face.corners[corner], &normal = face.normals[corner];
    const FinishRow& finish = kFinishes[static_cast<std::size_t>(face.finish)];
    Corner result{(at.x - left_) * kFine, (at.y * view_.flatness - at.z * view_.tallness - top_) * kFine,
                  at.y * view_.tallness + at.z * view_.flatness, 0, 0};
    // Upright walls see half the sky at best.
    double open = std::min(face.open[corner] / (0.5 + 0.5 * std::max(normal.z, 0.0)), 1.0);
    if (view_.cutAbove < 1e8) open = std::max(open, 0.6);
    // Seen from behind, the wall gets weak skylight and no sun.
    if (dot(normal, {0, view_.tallness, view_.flatness}) < 0) { // an inner wall of what is being built
        result.dim = 0.42 * open;
        return result;
    }
    // Corners with little open sky darken faster than in proportion: 0.5 open leaves 0.5 * 0.7 =
    // 0.35. The 0.04 keeps them from going fully black.
    result.dim = open * (0.4 + 0.6 * open) *
                     (kAmbient * (0.75 + 0.25 * normal.z) + kSkylight * std::max(dot(normal, kSky), 0.0)) +
                 0.04;
    // Divided by kSun.z so that level ground gets just kSunlight.
    result.sun = kSunlight * std::max(dot(normal, kSun), 0.0) / kSun.z;
    if (finish.gloss > 0) {
        constexpr Vec kHalf{-0.25, 0.10, 0.96}; // between the sun and who looks
        // The high power makes a small highlight: a product of 0.95 leaves about 0.13 of the
        // gloss.
        result.sun += finish.gloss * std::pow(std::max(dot(normal, kHalf), 0.0), 40);
    }
    return result;
}

void Picture::draw(const Corner& a, const Corner& b, const Corner& c, const Face& face) {
    const bool cut = view_.cutAbove < 1e8 && !face.standsAlone;
    const double flat = view_.flatness, tall = view_.tallness;
    const Triangle triangle(a.x, a.y, b.x, b.y, c.x, c.y);
    const int width = width_ * kFine, last = std::min(triangle.lastRow, height_ * kFine - 1);
    for (int y = std::max(triangle.firstRow, 0); y <= last; ++y) {
        const Triangle::Row row = triangle.row(y, 0, width - 1);
        Sample* samples = &samples_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width)];
        for (int x = row.first; x <= row.last; ++x) {
            const double u = row.u + x * triangle.uStep, v = row.v + x * triangle.vStep;
            const auto depth =
                static_cast<float>(a.depth + u * (b.depth - a.depth) + v * (c.depth - a.depth));
            // At equal depth the face drawn first stays.
            if (depth <= samples[x].depth) continue;
            if (cut) {
                const double screenY = (y + 0.5) / kFine + top_;
                // Finds z from depth and screen height. With flatness 0.5 and tallness 1, a point
                // at y = 4, z = 2 has screen height 0 and depth 5, and 2.5 / 1.25 is 2 again.
                // Testing each sample cuts faces cleanly in the middle.
                if ((depth * flat - screenY * tall) / (flat * flat + tall * tall) > view_.cutAbove) continue;
            }
            samples[x] = {depth, static_cast<float>(a.dim + u * (b.dim - a.dim) + v * (c.dim - a.dim)),
                          static_cast<float>(a.sun + u * (b.sun - a.sun) + v * (c.sun - a.sun)), face.finish};
        }
    }
}

// Merges the samples of a pixel into one kind and its light or colour.
Pixel Picture::resolve(int x, int y) const {
    const double flat = view_.flatness, tall = view_.tallness, size = flat * flat + tall * tall;
    int covered = 0, house = 0;
    double houseLight = 0, red = 0, green = 0, blue = 0;
    for (int row = y * kFine; row < (y + 1) * kFine; ++row) {
        const double screenY = (row + 0.5) / kFine + top_;
        const Sample* sample =
            &samples_[static_cast<std::size_t>(row) * static_cast<std::size_t>(width_ * kFine) +
                      static_cast<std::size_t>(x * kFine)];
        for (int i = 0; i < kFine; ++i, ++sample) {
            if (sample->depth < -1e8f) continue;
            ++covered;
            double light = sample->dim;
            bool lit = false;
            if (sample->sun > 0) {
                const Vec point{x + (i + 0.5) / kFine + left_, (screenY * flat + sample->depth * tall) / size,
                                (sample->depth * flat - screenY * tall) / size};
                const float blocker = sunlight_.highest(point);
                // The 1.1 of slack keeps a surface from shading itself. A blocker that reaches the
                // cut counts as cut off and throws no shadow.
                lit = blocker <= point.z + 1.1 || blocker >= view_.cutAbove - 0.1;
                if (lit) light += sample->sun;
            }
            // House samples keep their light alone, as the ramp of the house supplies the colour.
            if (sample->finish == Finish::House) {
                ++house;
                houseLight += light;
                continue;
            }
            const FinishRow& finish = kFinishes[static_cast<std::size_t>(sample->finish)];
            // Shining finishes ignore the light that falls on them, though the warm or cool tint
            // below still applies.
            const double bright = finish.shines ? 1 : light;
            // Sunlight is warm, shade is cool.
            red += finish.red * bright * (lit ? 1.03 : 0.99);
            green += finish.green * bright;
            blue += finish.blue * bright * (lit ? 0.96 : 1.04);
        }
    }
    // With fewer than 8 of 16 samples the pixel belongs to the ground. Four points on it, at
    // height 0, are then asked for something in the sun's way, and two are enough for shadow.
    // Dividing by flatness turns rows of the screen into distances on the ground.
    if (2 * covered < kFine * kFine) {
        int shaded = 0;
        for (int i = 0; view_.shadow && i < 4; ++i)
            shaded += sunlight_.highest({x + left_ + 0.25 + 0.5 * (i % 2),
                                         (y + top_ + 0.25 + 0.5 * (i / 2)) / flat, 0}) > 0.8f;
        return {.kind = shaded >= 2 ? Pixel::Shadow : Pixel::Empty};
    }
    // House wins a tie: 5 of 10 covered samples are enough. The rest is then left out, as one
    // index can't mix two ramps. Below that share, covered - house is above 0, so the division
    // holds.
    if (2 * house >= covered) return {Pixel::House, houseLight / house, 0, 0};
    const double share = 1.0 / (covered - house);
    return {Pixel::Coloured, red * share, green * share, blue * share};
}

// Soot, holes and a few embers.
void Picture::burn(Pixel& pixel, int x, int y) const {
    // Counted from the solid's origin, so the pattern doesn't shift when the bounds of the picture
    // change.
    const double px = x + left_, py = y + top_;
    const double burnt =
        noise(px * 0.09, py * 0.11, 78) + 0.35 * noise(px * 0.3, py * 0.36, 79) + 0.15 * noise(px, py, 80);
    if (burnt < -0.05) return;
    // Holes lose the house's colour and become grey before they are darkened.
    if (burnt > 0.48) pixel = {Pixel::Coloured, 0.42, 0.36, 0.33};
    const double dark = burnt > 0.48   ? 0.35 + 0.3 * noise(px * 0.5, py * 0.5, 81)
                        : burnt > 0.22 ? 0.52
                                       : 0.78;
    pixel.red *= dark;
    pixel.green *= dark;
    pixel.blue *= dark;
    // Comes after the darkening so that embers keep their glow; the hotter, the redder: at 0.9
    // green is 0.35.
    if (burnt > 0.82) pixel = {Pixel::Coloured, 0.95, 1.25 - burnt, 0.12};
}

// Brings out edges, and darkens the outline where it is turned away from the sun.
void Picture::sharpen() {
    // Neighbours are read from this copy, or pixels already changed would affect those to the
    // right and below.
    const std::vector<Pixel> before = pixels_;
    const auto at = [&](int x, int y) {
        return x < 0 || y < 0 || x >= width_ || y >= height_
                   ? Pixel{}
                   : before[static_cast<std::size_t>(y * width_ + x)];
    };
    const auto brightness = [](const Pixel& pixel) {
        return pixel.kind == Pixel::House ? 0.8 * pixel.red
                                          : 0.3 * pixel.red + 0.55 * pixel.green + 0.15 * pixel.blue;
    };
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            Pixel& pixel = pixels_[static_cast<std::size_t>(y * width_ + x)];
            if (pixel.kind < Pixel::House) continue;
            double around = 0;
            int count = 0;
            for (const Pixel& other : {at(x - 1, y), at(x + 1, y), at(x, y - 1), at(x, y + 1)}) {
                if (other.kind < Pixel::House) continue;
                around += brightness(other);
                ++count;
            }
            const double own = brightness(pixel);
            // A pixel brighter than its neighbours gets brighter still: 0.6 among 0.5 is
            // multiplied by about 1.07. The floor of 0.15 keeps very dark pixels from jumping.
            double change = count > 0 ? 1 + 0.40 * (own - around / count) / std::max(own, 0.15) : 1;
            // Beyond the picture's edge at() gives Empty, so that counts as outline too.
            if (at(x + 1, y).kind < Pixel::House || at(x, y + 1).kind < Pixel::House) change *= 0.74;
            change = std::clamp(change, 0.4, 1.5);
            pixel.red *= change;
            pixel.green *= change;
            pixel.blue *= change;
        }
    }
}

// Appends to pixels_, so it can be called just once for a Picture.
Frame Picture::finished() {
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            Pixel pixel = resolve(x, y);
            if (view_.damage > 0 && pixel.kind >= Pixel::House) burn(pixel, x, y);
            pixels_.push_back(pixel);
        }
    }
    sharpen();
    Frame frame{width_, height_, -left_, -top_, {}, {}};
    frame.indexed.reserve(pixels_.size());
    for (const Pixel& pixel : pixels_) {
        switch (pixel.kind) {
        case Pixel::Empty: frame.indexed.push_back(0); break;
        case Pixel::Shadow: frame.indexed.push_back(kShadowIndex); break;
        // The factor leaves the upper shades to highlights: a light of 1 gives shade 10, and 15
        // needs about 1.42.
        case Pixel::House: frame.indexed.push_back(shadeOf(kHouseRamp, 0.66 * pixel.red)); break;
        case Pixel::Coloured:
            frame.indexed.push_back(nearestIndex(pixel.red, pixel.green, pixel.blue));
            break;
        }
    }
    return frame;
}

} // namespace

Frame render(const Solid& solid, const View& view) {
    return Picture(solid, view).finished();
}

std::uint8_t nearestIndex(double red, double green, double blue) {
    // Built at the first call, with the best index for every RGB555 colour, so that later calls
    // are a single look-up.
    static const std::vector<std::uint8_t> table = [] {
        const std::array<std::uint16_t, 256> palette = spritePalette();
        std::vector<std::uint8_t> indices(32768);
        for (int colour = 0; colour < 32768; ++colour) {
            int best = 1 << 30;
            // Leaves out 0 and 1, which finished() uses for empty and shadow, and the house ramp,
            // so that other finishes don't change with the side's colour.
            for (int i = 2; i < kHouseRamp; ++i) {
                const int other = palette[static_cast<std::size_t>(i)];
                const int r = (colour >> 10) - (other >> 10), g = (colour >> 5 & 31) - (other >> 5 & 31),
                          b = (colour & 31) - (other & 31);
                // A false tint shows more than a step of light.
                const int away =
                    2 * r * r + 3 * g * g + b * b + 4 * (r - g) * (r - g) + 4 * (g - b) * (g - b);
                // Of equally good indices the lowest stays.
                if (away >= best) continue;
                best = away;
                indices[static_cast<std::size_t>(colour)] = static_cast<std::uint8_t>(i);
            }
        }
        return indices;
    }();
    return table[rgb(red, green, blue)];
}

} // namespace sampledata
