/*
 * Decides which cells can't be broken. Solid zones are converted to the world's own space and to
 * cell units when they are added, so InSolidZone can compare them directly with cell centres.
 * Their order counts, because an earlier zone can settle a cell before a later one is asked. Apart
 * from zones, LineEdges turns solid cells near the border into bedrock.
 */
#include "engine/core/SceneObject.h"
#include "game/voxels/HollowCoreUtility.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

bool VoxelWorld::IsProtectedCell(Int3 cell) const { return HasProtectedOverlap(VoxelCenterWorld(cell), 0); }

// ---- Solid zones ----------------------------------------------------------------------------------------------------

void VoxelWorld::AddSolidAll(const std::vector<Vec3>& mouths, float mouthRadius)
{
    // The box is endless and takes in the whole world; AddSolidZone narrows it afterwards.
    SolidZone& zone = solidZones.emplace_back();
    zone.min = Vec3{-INFINITY};
    zone.max = Vec3{INFINITY};
    zone.mouthRadius = mouthRadius / voxelSize;
    for (const Vec3 mouth : mouths)
        zone.mouths.push_back(Pose().PointToLocal(mouth) / voxelSize);
}

void VoxelWorld::AddSolidZone(const Bounds& bounds, const std::vector<Vec3>& mouths, float mouthRadius)
{
    AddSolidAll(mouths, mouthRadius);
    // In a turned world the corners can swap their order along an axis, so they are sorted again.
    const Vec3 a = Pose().PointToLocal(bounds.min) / voxelSize, b = Pose().PointToLocal(bounds.max) / voxelSize;
    solidZones.back().min = glm::min(a, b);
    solidZones.back().max = glm::max(a, b);
}

void VoxelWorld::AddSolidZone(const Bounds& bounds, const std::vector<Vec3>& mouths, float mouthRadius, Vec3 axis,
                              float freeInner, float freeOuter, float freeBottom, float freeTop)
{
    AddSolidZone(bounds, mouths, mouthRadius);
    // The free ring stands upright in the world's own space: its axis needs just x and z, and the
    // top is the foot plus the scaled height.
    const Vec3 foot = Pose().PointToLocal({axis.x, freeBottom, axis.z}) / voxelSize;
    SolidZone& zone = solidZones.back();
    zone.freeAxis = {foot.x, foot.z};
    zone.freeRadii = Vec2{freeInner, freeOuter} / voxelSize;
    zone.freeHeights = {foot.y, foot.y + (freeTop - freeBottom) / voxelSize};
}

// Closes the hole in the ring, so that it is free right up to its axis. Zones with no outer radius
// stay as they are, as InSolidZone tests that first.
void VoxelWorld::FreeSolidAxis()
{
    for (SolidZone& zone : solidZones)
        zone.freeRadii.x = 0;
}

/// The first zone around a cell decides, but one of its mouths hands the cell on to the next.
bool VoxelWorld::InSolidZone(Int3 cell, VoxelType type) const
{
    const Vec3 at = Vec3(cell) + 0.5f;
    for (const SolidZone& zone : solidZones) {
        if (!glm::all(glm::lessThanEqual(zone.min, at)) || !glm::all(glm::lessThanEqual(at, zone.max)))
            continue;
        // Such a type breaks here at once, whatever later zones say.
        if (VoxelPalette::BreaksInSolidZone(type))
            return false;
        // The inner radius belongs to the free ring, the outer one doesn't: with radii 4 and 10, a
        // cell at distance 4 is free and one at 10 is not. Cells exactly at the top or bottom
        // height aren't free either.
        if (zone.freeRadii.y > 0 && zone.freeHeights.x < at.y && at.y < zone.freeHeights.y) {
            const float fromAxis = glm::distance(zone.freeAxis, Vec2{at.x, at.z});
            if (zone.freeRadii.x <= fromAxis && fromAxis < zone.freeRadii.y)
                return false;
        }
        // A zone without mouths holds the cell, since no mouth can hand it on.
        if (std::none_of(zone.mouths.begin(), zone.mouths.end(),
                         [&](Vec3 mouth) { return glm::distance(at, mouth) <= zone.mouthRadius; }))
            return true;
    }
    return false;
}

// ---- What never breaks ----------------------------------------------------------------------------------------------

bool VoxelWorld::IsUnbreakableAtWorld(Vec3 point) const
{
    if (!ContainsSolidAtWorld(point))
        return false;
    const Int3 cell = WorldToVoxel(point);
    return Unbreakable(Get(cell), Index(cell)) || InSolidZone(cell, Get(cell));
}

void VoxelWorld::LineEdges(int layers)
{
    if (!IsInitialized())
        return;
    EnsureCanMutate();
    // With 2 layers and a size of 10 these are 0, 1, 8 and 9; with 0 layers there are none.
    const auto isEdge = [&](int at, int size) { return at < layers || at >= size - layers; };
    for (int z = 0; z < Dims.z; ++z)
        for (int y = 0; y < Dims.y; ++y) {
            const bool wholeRow = isEdge(y, Dims.y) || isEdge(z, Dims.z);
            // Air is left open. Solid cells change their type alone, so the number of solid cells
            // stays the same.
            for (int x = 0; x < Dims.x; ++x)
                if ((wholeRow || isEdge(x, Dims.x)) && voxels.Get(x, y, z) != 0)
                    voxels.Set(x, y, z, static_cast<uint8_t>(VoxelType::Bedrock));
        }
}

void VoxelWorld::SetInteriorBedrock(int depth) { HollowCoreUtility::StampHollowCore(*this, depth, false); }

} // namespace Korvane::Voxels
