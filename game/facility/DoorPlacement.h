#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"
#include "game/run/RunRecords.h"

#include <span>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Facility {

/// A door that wants a keycard, still to be built.
struct KeyDoor {
    Vec3 center;
    int axis;
    float width, height;
    Gameplay::KeycardColor color;
};

/// The frame of a doorway, to be carved with the shell; never smaller than 5 × 5 m.
FacilityBox MakeFrameBox(Vec3 center, int axis, float clearWidth, float clearHeight, int style = 0, int theme = 0,
                         float thickness = 1.6f);
/// Frames and bulkheads for the corridors of a hand-made facility.
void StampCampaignCorridorDoors(FacilityBuilder::FacilityLayout& layout, std::span<const KeyDoor> keyDoors, uint32_t seed);
/// Sliding doors where their frames were planned, else at the rooms worth waiting for. Build keycard doors and enemies first.
void PlaceForDenseRooms(SceneObject& root, const FacilityBuilder::FacilityLayout& layout, Sandbox::SectorManager& sectors,
                        int minProps, Voxels::VoxelWorld& shell);
/// A light under the lintel of every doorway without a door. Build all doors first.
void PlaceShellDoorLights(SceneObject& root, Voxels::VoxelWorld& shell, const FacilityBuilder::FacilityLayout& layout);

} // namespace Korvane::Facility
