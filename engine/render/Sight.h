#pragma once
#include "engine/render/AirMap.h"
#include "engine/render/FrameDescription.h"

#include <climits>

namespace Engine {

/// What one view can see of the blocks of a level: those that its gaze reaches through air, with every opening a portal that
/// leaves it a smaller part of the screen. Wherever that can't be told it sees everything.
///
/// The gaze never turns back. So each of the eight corners of space is swept once, away from the eye, and every block is
/// complete before its own turn comes. A sweep goes no farther than the gaze does, and crosses groups of blocks that are all air
/// in one step: of 400,000 blocks under an open sky, 30,000 are looked at one by one.
class Sight {
public:
    /// Lamps mostly stand still: nothing is done for a view that is the same as before, through air that is.
    void Look(const AirMap& air, const ViewDescription& view);
    bool SeesAll() const { return all; }
    bool Sees(const Bounds& box) const;
    /// Whether it sees the air in front of faces that look along `normal`. They lie in the box, `low` to `high` along it.
    bool Sees(const Bounds& faces, Vec3 normal, float low, float high) const;
    int BlocksSeen() const; ///< −1: all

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
    /// Groups of blocks in one plane, and which stretch of each row holds any that were entered. Those that aren't open note
    /// here only that they were.
    struct Layer {
        struct Row {
            int first = INT_MAX, last = -1;
        };
        std::vector<Gaze> gazes; ///< what has had its turn is empty again
        std::vector<Row> rows;
        bool isEmpty = true;
        Gaze& At(int x, int y, int width);
    };
    /// One corner of space. Blocks and groups in it are counted away from the eye.
    struct Octant {
        Int3 way;      ///< 1 or −1 along each axis
        Int3 first;    ///< its first block, in the eye's own group
        Int3 groups;   ///< their number
        int layer = 0; ///< the layer of groups whose turn it is
        Int3 Place(Int3 block) const { return first + block * way; }
        Int3 Group(Int3 group) const { return Place(group * AirMap::GroupSize) / AirMap::GroupSize; }
        int Ahead(int axis) const { return 2 * axis + (way[axis] < 0); } ///< the face
    };
    static constexpr int GroupSize = AirMap::GroupSize;

    void Sweep(const ViewDescription& view, Int3 start, Int3 way);
    void Enter(const Octant& octant, Int3 block, int pocket, const Window& window);
    void CrossGroup(const ViewDescription& view, const Octant& octant, Int3 group, const Window& window);
    void CrossBlocks(const ViewDescription& view, const Octant& octant, Int3 first);
    void LookThrough(const ViewDescription& view, const Octant& octant, Int3 block, int axis, const AirBlock::Opening& opening,
                     Window window);
    enum Seen : uint8_t { Nothing, Surface, Air };
    void Mark(int number, Seen as) { seen[number] = std::max<uint8_t>(seen[number], as); }
    /// Whether a block that the box touches is seen like this and `counts`.
    template <class Counts> bool Touches(const Bounds& box, Seen least, Counts&& counts) const;
    /// Leaves of the window what shows through an opening in the face of a cube of so many blocks.
    bool Narrow(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window& window,
                int blocks = 1) const;

    const AirMap* air = nullptr;
    uint32_t version = 0; ///< of the air when it looked, and the view
    Mat4 viewProjection{0};
    std::vector<uint8_t> seen; ///< by block
    bool all = true;
    std::array<Layer, 2> layers;                        ///< the one that has its turn, and the next
    std::array<std::vector<Gaze>, GroupSize + 1> gazes; ///< of the first one's blocks, and the next one's nearest
    Vec4 corner{0};                                     ///< of the map, on the screen
    std::array<Vec4, 3> steps{Vec4{0}};                 ///< what one fine cell along each axis is there
};

} // namespace Engine
