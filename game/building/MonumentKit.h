#pragma once
#include "engine/core/SceneObject.h"
#include "game/voxels/VoxelPalette.h"

#include <string>
#include <vector>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Monuments {

/// How the surface of a shape is worked. What each draws is in MonumentFill.cpp.
enum class MonumentPattern { Solid, Seams, Lattice, TubeWindows, Glow, RibInner, GroundGrid, Recess, Bays, Slits, Strata };
enum class MonumentShape { Box, Taper, Ring, Tube, Sphere, Torus, Frame };

/// Builds large sculpted things from a list of simple shapes, joined or cut out: bunkers, halls, towers, monoliths. One kit can
/// be built many times, at other places and cell sizes.
///
///     MonumentKit kit("Gate");
///     kit.Frame(Zero, NoTurn, {6, 5, 2}, {4, 3}, steel).Sphere({0, 7, 0}, 1, lamp);
///     kit.BuildWorld(root, place, turn, 0.5f, true);
class MonumentKit {
public:
    using VoxelType = Voxels::VoxelType;

    struct Style {
        VoxelType material, accent, seam, core; ///< skin, highlights, edges, inside
        MonumentPattern pattern;
        float scale; ///< metres after which the pattern repeats

        static constexpr Style Make(MonumentPattern pattern, VoxelType material, VoxelType accent = VoxelType::LatticeAmber,
                                    VoxelType seam = VoxelType::SeamGold, VoxelType core = VoxelType::MonolithSteel,
                                    float scale = 4)
        {
            return {material, accent, seam, core, pattern, scale};
        }
    };

    enum class Op { Union, Subtract };

    /// A shape in a frame of its own.
    struct Entry {
        Mat4 localToKit;
        Vec3 boundsMin, boundsMax;
        Vec4 a, b;
        Vec4 clip; ///< what lies beyond this plane is cut away; a zero normal: none
        MonumentShape shape;
        Op op;
        Style style;
    };

    static constexpr Vec4 NoClip{0};
    static constexpr int64_t MostVoxels = 40'000'000;

    explicit MonumentKit(std::string name) : name(std::move(name)) {}

    int Count() const { return static_cast<int>(entries.size()); }
    const std::vector<Entry>& Entries() const { return entries; }

    MonumentKit& Box(Vec3 pos, Quat rot, Vec3 half, const Style& s, Vec4 clip = NoClip, Op op = Op::Union);
    /// Stands on `pos`; its top is `topScale` times as wide as its foot.
    MonumentKit& Taper(Vec3 pos, Quat rot, float halfX, float halfZ, float height, float topScale, const Style& s,
                       Vec4 clip = NoClip);
    MonumentKit& Ring(Vec3 pos, Quat rot, float radius, float halfWidth, float halfDepth, const Style& s, Vec4 clip = NoClip,
                      Op op = Op::Union); ///< about z
    MonumentKit& Tube(Vec3 from, Vec3 to, float radius, const Style& s, Op op = Op::Union);
    MonumentKit& Sphere(Vec3 pos, float radius, const Style& s, Vec4 clip = NoClip, Op op = Op::Union);
    MonumentKit& Torus(Vec3 pos, Quat rot, float radius, float minor, const Style& s, Vec4 clip = NoClip); ///< about y
    MonumentKit& Frame(Vec3 pos, Quat rot, Vec3 half, Vec2 hole, const Style& s);                          ///< open along z

    // Unturned ones.
    MonumentKit& Box(Vec3 pos, Vec3 half, const Style& s) { return Box(pos, NoTurn, half, s); }
    MonumentKit& Cut(Vec3 pos, Vec3 half) { return Box(pos, NoTurn, half, {}, NoClip, Op::Subtract); }
    MonumentKit& FlatRing(Vec3 pos, float radius, float halfWidth, float halfDepth, const Style& s, Op op = Op::Union)
    {
        return Ring(pos, AngleAxis(90, Right), radius, halfWidth, halfDepth, s, NoClip, op);
    }

    /// Keeps what lies behind the point, seen along `outward`; both in the shape's own frame.
    static Vec4 Clip(Vec3 outward, Vec3 point);

    /// One world that can be shot to pieces. None, with an error in the log, when it would take more than `maxVoxels`.
    /// `alignGrid`: the cells turn with the kit, else they keep the world's axes and, with `clipGround`, begin at height 0.
    Voxels::VoxelWorld* BuildWorld(SceneObject& parent, Vec3 position, Quat rotation, float voxelSize, bool alignGrid,
                                   bool clipGround = true, int64_t maxVoxels = MostVoxels, float shaderJitter = 0,
                                   float weathering = 0) const;
    /// A picture alone, for what stands too far off to be shot at.
    SceneObject* BakeStatic(SceneObject& parent, Vec3 position, Quat rotation, float voxelSize) const;

private:
    MonumentKit& Add(MonumentShape shape, Vec3 pos, Quat rot, Vec4 a, Vec4 b, Vec4 clip, Vec3 min, Vec3 max, const Style& s,
                     Op op);

    std::string name;
    std::vector<Entry> entries;
};

} // namespace Korvane::Monuments
