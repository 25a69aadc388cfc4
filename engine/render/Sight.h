#pragma once
#include "engine/render/AirMap.h"
#include "engine/render/FrameDescription.h"

#include <climits>

namespace Engine {

/// What one view can see of the blocks of a level: those that its gaze reaches through air, the part of the screen
/// shrinking at every opening. Wherever that can't be told it sees everything.
///
/// The gaze never turns back. So each of the eight corners of space is swept once, away from the eye, and every block is
/// complete before its own turn comes. A sweep goes no farther than the gaze does, and no block is worth more than a few
/// dozen nanoseconds: 30,000 of them, a vault of 170 m seen from its edge, take a millisecond or two.
class Sight {
public:
    /// Lamps mostly stand still: nothing is done for a view that is the same as before, through air that is.
    void Look(const AirMap& air, const ViewDescription& view);
    bool SeesAll() const { return all; }
    bool Sees(const Bounds& box) const;
    /// Whether it sees the air in front of faces that look along `normal`. They lie in the box, `low` to `high` along it.
    bool Sees(const Bounds& faces, Vec3 normal, float low, float high) const;
    int BlocksSeen() const { return all ? -1 : count; }

private:
    /// A part of the screen, −1..1 both ways.
    struct Window {
        float left = -1, bottom = -1, right = 1, top = 1;
        void Add(const Window& w)
        {
            left = std::min(left, w.left), bottom = std::min(bottom, w.bottom);
            right = std::max(right, w.right), top = std::max(top, w.top);
        }
    };
    /// What has come to the pockets of a block so far.
    struct Gaze {
        std::array<Window, AirBlock::MostPockets> windows;
        uint8_t entered = 0; ///< a bit for each pocket
        void Enter(int pocket, const Window& window);
    };
    /// Blocks in one plane, and which stretch of each row holds any.
    struct Layer {
        struct Row {
            int first = INT_MAX, last = -1;
        };
        std::vector<Gaze> gazes; ///< what has had its turn is empty again
        std::vector<Row> rows;
        bool isEmpty = true;
        Gaze& At(int x, int y, int width);
    };

    void Sweep(const ViewDescription& view, Int3 start, Int3 way);
    template <class Enter>
    void LookThrough(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window window,
                     Enter&& enter);
    enum Seen : uint8_t { Nothing, Surface, Air };
    void Mark(int number, Seen as)
    {
        count += !seen[number];
        seen[number] = std::max<uint8_t>(seen[number], as);
    }
    /// Whether a block that the box touches is seen like this and `counts`.
    template <class Counts> bool Touches(const Bounds& box, Seen least, Counts&& counts) const;
    bool Narrow(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window& window) const;

    const AirMap* air = nullptr;
    uint32_t version = 0; ///< of the air when it looked, and the view
    Mat4 viewProjection{0};
    std::vector<uint8_t> seen; ///< by block
    int count = 0;
    bool all = true;
    std::array<Layer, 2> layers;        ///< the one that has its turn, and the next
    Vec4 corner{0};                     ///< of the map, on the screen
    std::array<Vec4, 3> steps{Vec4{0}}; ///< what one fine cell along each axis is there
};

} // namespace Engine
