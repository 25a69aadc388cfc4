#pragma once
#include "engine/render/AirFlood.h"
#include "engine/render/FrameDescription.h"

#include <unordered_map>

namespace Engine {

/// Clusters the lights: which lamps reach which part of a level. The light of a standing lamp flows through air, so that it
/// doesn't shine through walls; one that moves or reaches very far is chosen by distance alone.
class Lamplight {
public:
    static constexpr float FarReach = 60; ///< metres; what shines farther would flood half the level

    /// Tells it of the lamps that shine in this frame. Only new lamps, and those that stand where walls changed, flow.
    void Update(const AirMap& air, std::span<const LampDescription> lamps);
    /// A lamp that reaches a place, by its place in the frame's list.
    struct Chosen {
        uint16_t place;
        float strength, share; ///< the share is what it gives by itself; the rest goes into `even`
    };
    struct Choice {
        static constexpr int Most = 8;
        std::array<Chosen, Most> points, spots; ///< strongest first
        int pointCount = 0, spotCount = 0;
        Vec3 even{0}; ///< all light of points too weak to count one by one, from everywhere alike
    };
    /// The strongest lamps that reach the box. The weakest of them fade into the even light, so that neighbouring boxes
    /// look alike although each has lamps of its own. Surfaces lie so many metres deep in the box at most: the deeper, the less
    /// a lamp counts for being near.
    Choice Choose(const Bounds& box, int mostPoints, int mostSpots, float deepest = INFINITY) const;
    /// Which of these points, told by their places in the frame's list, have the box within their range, but walls before it:
    /// a bit each.
    uint32_t BehindWalls(std::span<const uint16_t> places, const Bounds& box) const;

private:
    /// A lamp that was seen once, lit or not: one that flickers keeps its light's ways.
    struct Lamp {
        Vec3 position{0};
        float range = 0;
        bool flowed = false;
        int place = -1; ///< in this frame's list; −1: dark
        int darkFrames = 0;
        std::vector<int> blocks;
        // The same as a box of marks, in which one is found at once.
        Int3 corner{0}, size{0};
        std::vector<bool> reached;

        size_t PlaceOf(Int3 block) const { return block.x + static_cast<size_t>(size.x) * (block.y + size.y * block.z); }
        bool Reaches(Int3 from, Int3 to) const;
    };
    /// One lamp in one block's list.
    struct Entry {
        uint16_t lamp;
        uint32_t next;
    };
    static constexpr uint32_t None = ~0u;

    void Forget(const AirMap& air);
    void Flow(const AirMap& air, uint16_t number);
    void Withdraw(uint16_t number);

    const AirMap* air = nullptr;
    std::span<const LampDescription> shown;
    std::unordered_map<uint32_t, uint16_t> numbers; ///< by the lamp's id
    std::vector<Lamp> lamps;
    std::vector<uint16_t> shownNumbers; ///< of the lamps in this frame's list, but for suns
    std::vector<uint16_t> free;
    std::vector<uint16_t> loose;   ///< places in this frame's list of lamps chosen by distance
    std::vector<uint32_t> firstOf; ///< for each block its first entry
    std::vector<Entry> entries;
    uint32_t freeEntry = None;
    uint32_t layout = 0;
    AirFlood flood;
    mutable std::vector<uint32_t> askedIn;
    mutable uint32_t question = 0;
};

} // namespace Engine
