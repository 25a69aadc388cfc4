#include "game/branches/BranchFittings.h"

namespace Korvane::Monuments::BranchFittings {
namespace {

using Voxels::VoxelType;

constexpr float NarrowHalf = 5.5f; ///< up to this half width a room is a corridor

/// A place in a box, told by the longer of its horizontal axes.
struct InBox {
    float along, across; ///< from its middle
    float halfAlong, halfAcross;

    InBox(Vec3 p, const BranchPrim& box, bool alongX)
    {
        const Vec3 from = p - box.a;
        along = alongX ? from.x : from.z;
        across = std::abs(alongX ? from.z : from.x);
        halfAlong = alongX ? box.half.x : box.half.z;
        halfAcross = alongX ? box.half.z : box.half.x;
    }
};

} // namespace

/// Two leaves with hazard stripes, their corners cut, in a frame with a strip of light above.
VoxelType BulkheadDoor(Vec3 p, const BranchPrim& door)
{
    constexpr float Face = 0.55f; ///< metres deep on both sides
    const InBox at(p, door, door.half.x > door.half.z);
    const float aside = std::abs(at.along), up = p.y - door.a.y, high = std::abs(up);
    const float pastCorner = high + aside - (at.halfAlong + door.half.y - 1.6f);
    const bool inside = at.across <= at.halfAcross - Face;

    if (aside <= at.halfAlong - 1 && high <= door.half.y - 1 && pastCorner <= 0) {
        const bool seam = aside < 0.25f;
        if (inside)
            return seam ? VoxelType::CoreSteel : VoxelType::CrackedConcrete;
        if (seam)
            return VoxelType::Obsidian;
        if (high >= 1 || aside >= at.halfAlong - 1.5f)
            return VoxelType::PanelLight;
        if (high > 0.74f || aside > at.halfAlong - 1.76f)
            return VoxelType::CoreSteel;
        return glm::fract(up + at.along) < 0.5f ? VoxelType::HazardLit : VoxelType::HazardBlack;
    }
    if (inside)
        return VoxelType::ReinforcedMetal;
    if (up > door.half.y - 1 && up < door.half.y - 0.5f && aside < std::min(at.halfAlong - 1.2f, 2.0f))
        return VoxelType::SkyPanel;
    return pastCorner <= 0.5f && high <= door.half.y - 0.5f && aside <= at.halfAlong - 0.5f ? VoxelType::PanelLight
                                                                                            : VoxelType::CoreSteel;
}

VoxelType CorridorInterior(Vec3 p, const BranchPrim& room)
{
    constexpr float OpenEnds = 1.5f, RibEvery = 6;
    if (std::min(room.half.x, room.half.z) > NarrowHalf)
        return VoxelType::Air;
    const InBox at(p, room, room.half.x >= room.half.z);
    const float along = at.along + at.halfAlong;
    if (std::min(along, 2 * at.halfAlong - along) < OpenEnds)
        return VoxelType::Air;

    const float toWall = at.halfAcross - at.across, height = p.y - (room.a.y - room.half.y), toCeiling = 2 * room.half.y - height;
    if (at.across < 0.5f && height < 0.5f)
        return VoxelType::CoreSteel; // a rail
    if (height < 1.5f) {
        const float fillet = std::clamp(1.25f - 0.5f * height, 0.25f, 1.25f);
        if (toWall < fillet)
            return height >= 1 && toWall >= fillet - 0.52f ? VoxelType::PanelLight : VoxelType::Charcoal;
    }
    const bool rib = along - RibEvery * std::floor(along / RibEvery) < 1;
    if (toCeiling < 1.5f && toWall + toCeiling < 2)
        return rib ? VoxelType::CoreSteel : VoxelType::PanelDark;
    return rib && toWall < 0.75f ? VoxelType::CoreSteel : VoxelType::Air;
}

VoxelType RoomSkin(Vec3 p, const BranchPrim& room)
{
    const float up = p.y - room.a.y, height = up + room.half.y;
    if (up < 0.05f - room.half.y)
        return glm::fract(p.x / 4) < 0.13f || glm::fract(p.z / 4) < 0.13f ? VoxelType::Obsidian : VoxelType::CoreSteel;
    if (up > room.half.y - 0.05f) {
        const auto lit = [](float at) { return std::abs(glm::fract(at / 8) - 0.5f) < 0.14f; };
        return lit(p.x) && lit(p.z) ? VoxelType::LightPanel : VoxelType::Charcoal;
    }
    if (height < 1.5f)
        return height > 1 ? VoxelType::PanelLight : VoxelType::Charcoal; // a lit band above the skirting
    if (glm::fract((p.x + p.z) / 4) < 0.12f || glm::fract(height / 5) < 0.1f)
        return VoxelType::Obsidian; // seams
    return std::min(room.half.x, room.half.z) <= NarrowHalf ? VoxelType::PanelLight : VoxelType::Graphite;
}

} // namespace Korvane::Monuments::BranchFittings
