#pragma once
#include "game/power/AlarmLamps.h"
#include "game/props/PropSpec.h"

#include <vector>

namespace Engine {
class SceneObject;
}
namespace Korvane::Voxels {
class VoxelWorld;
}

/// Machines, tanks, furniture and cargo of the facilities, each a small world of voxels.
namespace Korvane::Facility::FacilityProps {

inline constexpr float Vs = 0.25f; ///< size of a cell
inline constexpr int Buried = 2;   ///< cells by which a prop reaches into the floor

Int3 DimVoxels(PropKind kind); ///< y is up
inline Vec3 DimMeters(PropKind kind) { return Vec3(DimVoxels(kind)) * Vs; }
const char* PropName(PropKind kind);
Color GlowColor(const PropSpec& prop);
/// The place of a cell's middle, from the middle of the floor on which the prop stands.
inline Vec3 PlaceOf(Int3 cell, Int3 dims)
{
    return (Vec3(cell) + 0.5f - Vec3{static_cast<float>(dims.x) / 2, Buried, static_cast<float>(dims.z) / 2}) * Vs;
}

/// The prop's own lamp joins `lamps`. Without `rebuildNow` it is meshed with the next frame, or when the caller flushes all.
Voxels::VoxelWorld& BuildProp(SceneObject& parent, const PropSpec& spec, const AlarmLamps* lamps = nullptr,
                              bool rebuildNow = true);
/// An energy pedestal on whatever surface lies that way, floor, wall or ceiling. None where there is no room for one; its place
/// joins `placed`.
Voxels::VoxelWorld* TryPlaceSurfacePedestal(SceneObject& parent, Vec3 nearPos, Vec3 rayDir, float maxDist,
                                            const AlarmLamps* lamps, std::vector<Vec3>* placed, float minSpacing = 6.5f);

} // namespace Korvane::Facility::FacilityProps
