// The soft shroud as numbers: how dark it is every 8 world pixels. The darkness rises smoothly towards
// unexplored ground, fades when ground is revealed, and gives way around units and buildings. Only what
// changed is computed again.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vyr::render {

class ShroudField {
public:
    static constexpr int kTexel = 8;      // world pixels
    static constexpr int kPerCell = 4;    // texels along a cell
    static constexpr float kFade = 0.35f; // seconds a reveal takes

    struct Tuning {
        float edge = 3;       // cells from unexplored ground to full visibility
        float rampStart = 16; // world pixels from it where visibility begins
        float smooth = 20;    // how far the blur reaches, in world pixels
        float gain = 2;       // the most that light adds
        float inner = 16;     // world pixels around a light with its full strength
        float outer = 112;    // and where it ends
        float target = 0.9f;  // the visibility that light aims at
        bool chain = true;    // reveals in a row flow into each other
    };
    // A unit or building that lights its surroundings; world pixels.
    struct Source {
        std::uint32_t id = 0;
        float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    };
    struct Rect { // x1 and y1 are the first beyond; empty when x0 >= x1
        int x0 = 1 << 30, y0 = 1 << 30, x1 = -1, y1 = -1;

        bool empty() const { return x0 >= x1; }
        void add(int x, int y);
        void add(const Rect& other);
    };

    void reset(int cellsWide, int cellsHigh, std::size_t sourceIds, const Tuning& wanted);
    // `shroud` has a byte for each cell; only its low half counts: 1 unexplored, 0 revealed, else an edge.
    // Without `animate`, or with `jump`, every change shows at once.
    void update(std::span<const std::uint8_t> shroud, std::span<const Source> sources, float seconds,
                bool animate, bool jump);
    // 0 to 1 at a place in world pixels; 1 outside.
    float darknessAt(float x, float y) const;

    int texWidth = 0, texHeight = 0;
    std::vector<std::uint32_t> pixels; // black, with the darkness as alpha
    std::vector<Rect> dirtyRects;      // texels that the last update changed

private:
    struct Texel {
        float distance = 0; // to unexplored ground, in world pixels
        float blurred = 0;  // the same, smoothed
        float goal = 0;     // visibility
        float fadeFrom = 0;
        float shown = 0;    // visibility now
        float progress = 1; // of the fade; 1: none
        float seconds = kFade;
        float pocket = 0;    // light of a small revealed spot, kept while it stays revealed
        bool listed = false; // in fading_
        bool linear = false;
    };
    struct Slot {
        float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
        float strength = 0; // fades in and out
        float light = 0;
        std::uint32_t stamp = 0;
        bool active = false;
    };
    struct Event {
        Rect cells;
        double time;
    };

    bool unexplored(int x, int y) const { return (cells_[cellAt(x, y)] & 15) == 1; }
    bool revealed(int x, int y) const;
    std::size_t cellAt(int x, int y) const { return static_cast<std::size_t>(y) * width_ + x; }
    std::size_t texelAt(int x, int y) const { return static_cast<std::size_t>(y) * texWidth + x; }
    float shownAt(float x, float y) const;

    void takeShroud(std::span<const std::uint8_t> shroud, bool animate, bool jump);
    void measureRow(int row);
    float distanceAt(int x, int y) const;
    Rect rebuildDistance(const Rect& cells);
    void blur(const Rect& texels);
    void rebuildGoals(const Rect& cells, const Rect& changed);
    bool isPocket(int x, int y) const;
    void setGoal(std::size_t texel, float value);
    void chainTo(const Rect& cells, std::size_t earlierEvents);
    void advanceFades(float seconds);

    float lightOf(const Slot& slot) const;
    void updateSources(std::span<const Source> sources, float seconds);
    void fillBuckets();
    void markSource(const Slot& slot);
    void mark(int cellX0, int cellY0, int cellX1, int cellY1, bool softOnly);
    float gainAt(int x, int y) const;
    void compose(int x, int y);
    void composeMarked();

    Tuning tuning_;
    int width_ = 0, height_ = 0; // cells
    float reach_ = 0;            // no distance is measured beyond it
    int reachRows_ = 0;
    int blurRadius_ = 0;
    std::vector<float> kernel_;
    bool started_ = false;
    bool instant_ = true;
    double clock_ = 0; // seconds

    std::vector<std::uint8_t> cells_, soft_; // soft: some of the cell is neither dark nor clear
    std::vector<std::uint32_t> cellStamp_;
    std::vector<float> rowDistance_, blurTemp_;
    std::vector<Texel> texels_;
    std::vector<std::uint32_t> fading_, markedCells_, markedTexels_;
    std::uint32_t markStamp_ = 1;
    std::vector<Rect> dirtyTiles_;
    std::vector<Event> events_;
    float nextSeconds_ = kFade;
    bool nextLinear_ = false;

    std::vector<Slot> slots_;
    std::vector<std::uint32_t> live_, previousLive_, lit_;
    std::uint32_t sourceStamp_ = 0;
    std::vector<std::vector<std::uint32_t>> buckets_;
    int bucketsWide_ = 0;
};

} // namespace vyr::render
