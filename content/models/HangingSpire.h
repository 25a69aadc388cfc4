#pragma once
#include "content/models/VoxelModel.h"

/// Parts shared by the spires of all fusion vaults. Each hangs by its mast from the roof and ends in a crown; four clamps carry
/// all the rest. One chain of `AnchorClamp` cells runs through mast, crown, clamps and load down to the core. Outside the clamps
/// the game keeps it whole, so that the core can't be freed without opening their locks. Places are in metres of the vault.
namespace Korvane::Content::HangingSpire {

inline constexpr float M = 2; ///< cells in a metre
inline constexpr Int3 Cells{128, 332, 128};
inline constexpr Vec3 Corner{-32, 56, -32};
inline constexpr float Roof = 222, ClampHeight = 144;
inline constexpr Vec3 Core{0, 94, 0};

inline Vec3 At(float x, float y, float z) { return (Vec3{x, y, z} - Corner) * M - Vec3(Cells) * 0.5f; }
inline Solid Block(Vec3 from, Vec3 to, float chamfer = 0)
{
    return Box(At(from.x, from.y, from.z), At(to.x, to.y, to.z), chamfer * M);
}
/// A square slab about the axis, and an upright pillar with eight sides.
inline Solid Slab(float from, float to, float half, float chamfer = 0)
{
    return Block({-half, from, -half}, {half, to, half}, chamfer);
}
inline Solid Drum(float from, float to, float radius) { return Octagon(At(0, from, 0), radius * M, (to - from) * M); }
inline Solid Ring(float from, float to, float inner, float outer)
{
    return Drum(from, to, outer) - Drum(from - 1, to + 1, inner);
}
inline Solid Pipe(Vec3 from, Vec3 to, float radius) { return Rod(At(from.x, from.y, from.z), At(to.x, to.y, to.z), radius * M); }
inline Solid Skin(const Solid& solid, float cells = 1) { return solid - Grown(solid, -cells); }
inline Solid Layers(float from, float every, float height) { return Slats(1, At(0, from, 0).y, every * M, height * M); }

/// A figure drawn on the right of the axis, from it outward and up, pulled from one side of the middle to the other.
Solid Profile(std::vector<Vec2> corners, float halfWidth);

/// An empty grid in its place, with the mast in it down to that height.
VoxelModel Begin(float mastFoot);
/// One of the four clamps, at `ClampHeight`: from 3.5 m above it to 3.5 m below.
void AddClamp(VoxelModel& spire, float x, float z);
/// A ball of data in three hoops, as large as the game's marks around it allow.
void AddCore(VoxelModel& spire);
/// The door of an enemy nest, facing down from under a floor.
void AddBeacon(VoxelModel& spire, Vec3 ceiling);

} // namespace Korvane::Content::HangingSpire
