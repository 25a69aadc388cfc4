#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"

#include <array>
#include <string>

namespace Korvane::Voxels {
class VoxelWorld;
}

/// Walkways, pillars and ducts of the facilities: worlds of their own, held by the walls, which come down when they are shot
/// loose.
namespace Korvane::Facility::FacilityStructures {

using FacilityBuilder::FacilityLayout;

/// Decides where tall rooms get galleries, bridges and ledges. Nothing is thrown: it depends on the plan alone.
void PlanLayoutBoxes(FacilityLayout& layout);
void BuildPlanned(SceneObject& root, FacilityLayout& layout);

/// Walkways all along the walls of a box, the two long ones first. A narrow one has no more than those.
std::vector<FacilityBuilder::PlannedCatwalk> GalleryRing(const FacilityBox& room, float deckHeight);

/// Stretches of a walkway without a railing, where others join; metres from its start.
struct Gap {
    float from = -1, to = -1;
};
/// Something that stands or hangs in a facility, still empty: what its lowest layer of cells no longer holds comes down, section
/// by section.
Voxels::VoxelWorld& NewStructure(SceneObject& parent, const std::string& name, Vec3 corner, Quat turn, Int3 size);
Voxels::VoxelWorld& Catwalk(SceneObject& parent, const FacilityBuilder::PlannedCatwalk& plan, std::array<Gap, 2> gaps = {});
Voxels::VoxelWorld& Pillar(SceneObject& parent, Vec3 floorCenter, float height);
/// Moves a structure a little off those in `placed`, which it joins, so that no two faces lie in one plane.
void SeatApart(Voxels::VoxelWorld& world, std::vector<Bounds>& placed);

/// A recess with a small door in a room's wall. False where there is no room for one.
bool AddWallDoorPocket(FacilityLayout& layout, const FacilityBox& room, int side, float latCenter, float sillY,
                       float width = 3.5f, float height = 3.25f, float depth = 2);

struct WallPoint {
    float coordinate; ///< along the wall's axis
    Vec3 normal;      ///< outward
};
/// Where a room's wall really is: most shapes leave the corners of their box solid.
WallPoint FindInnerWallCoord(const FacilityBox& box, int side, float lateral, float y);

} // namespace Korvane::Facility::FacilityStructures
