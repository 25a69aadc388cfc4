#include "game/facility/FacilityStructures.h"
#include "game/halls/CathedralChamber.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

// Balconies and stairs on the cathedral's walls.
namespace Korvane::Facility {

using namespace FacilityBuilder;
using namespace CathedralBuilder;

void CathedralChamber::BuildBalconies()
{
    std::vector<Bounds> placed;
    for (const PlannedBalcony& plan : layout.plannedBalconies) {
        FacilityStructures::SeatApart(Balcony(plan), placed);
        if (plan.hasStair)
            FacilityStructures::SeatApart(Stair(plan), placed);
    }
}

template <class Rule>
Voxels::VoxelWorld& CathedralChamber::WallActor(const char* name, int side, float latMin, float latMax, float yMin, float yMax,
                                                float outMax, const Rule& rule)
{
    constexpr int InWall = 2; // cells, which hold the rest
    const Vec3 inward = -Outward(side);
    const float way = glm::cross(inward, Up)[LateralAxis(side)], from = way > 0 ? latMin : latMax;
    // Its cells count along the wall, out from it and up.
    VoxelWorld& world = NewPiece(name, OnWall(box, side, from, yMin, -InWall * Vs), LookRotation(Up, inward),
                                 {Round((latMax - latMin) / Vs), Round(outMax / Vs) + InWall, Round((yMax - yMin) / Vs)});
    world.Fill([&](Voxels::ChunkCells& chunk) {
        chunk.Each([&](Int3 cell) {
            const Vec3 at = (Vec3(cell) + 0.5f) * Vs;
            return rule(from + way * at.x, at.y - InWall * Vs, yMin + at.z);
        });
    });
    return world;
}

Voxels::VoxelWorld& CathedralChamber::Balcony(const PlannedBalcony& plan)
{
    constexpr float Lowest = 2.25f, LampBelow = 1.25f;
    const float top = plan.yTop, reach = plan.reach, half = plan.halfW;
    const auto rule = [=](float lateral, float out, float height) {
        const float aside = std::abs(lateral - plan.lat);
        const bool deck = height >= top - Vs;
        if (aside > half || out > reach || height >= top || (out < 0 && deck))
            return VoxelType::Air;
        const float thickness = out < 0.34f * reach ? 2 : out < 0.67f * reach ? 1.25f : 0.75f;
        if (height < top - thickness)
            return VoxelType::Air;
        return deck && (aside > half - Vs || out > reach - Vs) ? VoxelType::CoreSteel : VoxelType::Charcoal;
    };
    AddLamp("Alcove Light", OnWall(box, plan.side, plan.lat, top - LampBelow, reach - LampBelow), Cyan, 1.1f, 5.5f);
    return WallActor("Balcony", plan.side, plan.lat - half, plan.lat + half, top - Lowest, top, reach, rule);
}

Voxels::VoxelWorld& CathedralChamber::Stair(const PlannedBalcony& balcony)
{
    constexpr float Thickness = 1.25f, Nosing = 0.5f;
    const float way = balcony.stairDir, top = balcony.yTop, from = balcony.lat + way * balcony.halfW,
                end = from + way * StairLength;
    const auto rule = [=](float lateral, float out, float height) {
        const float along = (lateral - from) * way, tread = std::floor(along / StairTread), step = top - StairRise * tread;
        if (out > StairWidth || along < 0 || along > StairLength || (out < 0 && height >= top - Vs) || height >= step ||
            height < step - Thickness)
            return VoxelType::Air;
        const bool edge = out > StairWidth - Vs || along - StairTread * tread > Nosing;
        return out >= 0 && height >= step - Vs && edge ? VoxelType::CoreSteel : VoxelType::Charcoal;
    };
    return WallActor("Stair", balcony.side, std::min(from, end), std::max(from, end), top - StairDrop - Thickness, top,
                     StairWidth, rule);
}

} // namespace Korvane::Facility
