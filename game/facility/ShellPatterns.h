#pragma once
#include "engine/core/Math.h"
#include "game/facility/FacilityBox.h"
#include "game/voxels/VoxelPalette.h"

/// What the shell's surfaces are drawn with. All lengths in metres.
namespace Korvane::Facility::Shell {

using Voxels::VoxelType;

inline float Frac(float x) { return x - std::floor(x); }
/// What is left of `x` after whole periods; of negative ones too.
inline float Within(float x, float period) { return x - std::floor(x / period) * period; }
/// A stripe of that width at the start of every period.
inline bool Band(float x, float period, float width) { return Within(x, period) < width; }
inline bool EvenQuarter(float x) { return (Floor(4 * x) & 1) == 0; }

inline VoxelType Stripe(float t, float period)
{
    return Frac(t / period) < 0.5f ? VoxelType::HazardYellow : VoxelType::HazardBlack;
}
/// The same, lit from within: on what can be opened or broken.
inline VoxelType DoorStripe(float t, float period)
{
    return Frac(t / period) < 0.5f ? VoxelType::HazardLit : VoxelType::HazardBlack;
}

/// A point and the box of the space it belongs to.
struct Spot {
    Spot(Vec3 p, const FacilityBox& box) : p(p), box(box), l(p - box.min), size(box.Size()) {}

    float ToSides() const { return std::min({l.x, size.x - l.x, l.z, size.z - l.z}); } ///< the nearest side wall

    Vec3 p;
    const FacilityBox& box;
    Vec3 l, size; ///< `l`: from the box's lowest corner
};

// ShellFeatures.cpp: what stands in spaces and doorways. `Air` where it leaves the space open.
VoxelType Pipe(const FacilityBox& pipe, float fromMiddle, float along);
VoxelType OpenDoorFrame(const Spot& s);
VoxelType Bulkhead(const Spot& s);
VoxelType Grate(const Spot& s);
VoxelType Plinth(const Spot& s);
VoxelType PersonnelDoor(const Spot& s);
/// `depth` into the rock, negative on the open side.
VoxelType SecretVaultDoor(const Spot& s, float depth);

// ShellSurfaces.cpp: walls, floors and ceilings, and what corridors and rooms have built in.
VoxelType Surface(const Spot& s, float depth, bool inShortcut);
VoxelType Interior(const Spot& s, bool nearFeature);

// ShellHalls.cpp: the server cathedral and the giant halls.
VoxelType CathedralSurface(const Spot& s, float depth);
VoxelType CathedralInterior(const Spot& s);
VoxelType HallSurface(const Spot& s);
VoxelType HallInterior(const Spot& s);

/// Which face of a space lies before a point in the rock.
struct Face {
    enum Side { WallX, Floor, Ceiling, WallZ } side;
    bool sloped;
    bool IsWall() const { return side == WallX || side == WallZ; }
};
Face FaceAt(const Spot& s);

} // namespace Korvane::Facility::Shell
