#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "game/common/KorvaneLayers.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/lamps/FacilityLight.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorld.h"

#include <array>
#include <map>

// How far a cut conduit takes the power away: round corners, but not through walls.
namespace Korvane::Gameplay {

using Facility::FacilityLight;
using Voxels::VoxelLightVolume, Voxels::VoxelWorld;

namespace {

constexpr float SurelyWithin = 1.5f; // metres from the cut: nothing lies between

bool IsInReach(Vec3 origin, Vec3 target)
{
    const Vec3 off = target - origin;
    return std::abs(off.y) <= ElectricalArcHazard::BlackoutVertRadius &&
           std::hypot(off.x, off.z) <= ElectricalArcHazard::BlackoutHorizRadius;
}

bool IsClear(Vec3 from, Vec3 to) { return !Physics::Line(from, to, KorvaneLayers::StructureMask); }

/// Straight, or round one corner.
bool HasWay(Vec3 from, Vec3 to)
{
    constexpr float Fixture = 0.85f; // metres before its own place at which a lamp may be hidden by its mount
    const Vec3 way = to - from;
    const float distance = glm::length(way);
    if (distance < 0.8f || !Physics::Ray(from, way, std::max(0.1f, distance - Fixture), KorvaneLayers::StructureMask))
        return true;
    for (const Vec3 corner : {Vec3{to.x, from.y, from.z}, Vec3{from.x, from.y, to.z}})
        if (IsClear(from, corner) && IsClear(corner, to))
            return true;
    return false;
}

/// Thousands of cells glow around a cut. Those that are seen from the same side within a metre share one answer.
class Corridor {
public:
    explicit Corridor(Vec3 from) : origin(from), open(ElectricalArcHazard::NudgeIntoOpenAir(from)) {}

    bool Reaches(Vec3 lamp) const { return ElectricalArcHazard::IsLocalCorridorReachable(origin, open, lamp); }
    bool Reaches(Vec3 cell, Vec3 facing)
    {
        if (glm::distance(cell, origin) < SurelyWithin)
            return true;
        const Int3 place = Floor(cell), side = Floor(facing * 2.0f + 0.5f);
        const auto [known, isNew] = answers.try_emplace(Key{place.x, place.y, place.z, side.x, side.y, side.z}, false);
        if (isNew)
            known->second = HasWay(open, ElectricalArcHazard::NudgeIntoOpenAir(cell));
        return known->second;
    }

private:
    using Key = std::array<int, 6>;

    Vec3 origin, open;
    std::map<Key, bool> answers;
};

} // namespace

Vec3 ElectricalArcHazard::NudgeIntoOpenAir(Vec3 p)
{
    if (!VoxelWorld::IsSolidStructureAt(p, 0.2f))
        return p;
    for (const float distance : {0.55f, 0.9f})
        for (const Vec3 way : {Down, Up, Right, Left, Forward, Back})
            if (const Vec3 at = p + way * distance; !VoxelWorld::IsSolidStructureAt(at, 0.18f))
                return at;
    return p;
}

bool ElectricalArcHazard::IsLocalCorridorReachable(Vec3 origin, Vec3 nudgedOrigin, Vec3 target)
{
    return IsInReach(origin, target) &&
           (glm::distance(origin, target) < SurelyWithin || HasWay(nudgedOrigin, NudgeIntoOpenAir(target)));
}

bool ElectricalArcHazard::IsLocalCorridorReachable(Vec3 origin, Vec3 target)
{
    return IsLocalCorridorReachable(origin, NudgeIntoOpenAir(origin), target);
}

void ElectricalArcHazard::TriggerLocalPowerOutage(Vec3 origin)
{
    Corridor corridor(origin);
    for (const auto& lamp : FacilityLight::All)
        if (lamp && lamp->IsActive() && corridor.Reaches(lamp->Anchor() == Zero ? lamp->Pose().Position() : lamp->Anchor()))
            lamp->ShortOut(EffectRandom().Range(0.02f, 0.34f));

    std::erase(CableBeacons, nullptr);
    for (const auto& beacon : CableBeacons)
        if (beacon->IsEnabled() && corridor.Reaches(beacon->Pose().Position()))
            beacon->SetEnabled(false);

    const int dark = VoxelWorld::ExtinguishAllFixturesNear(origin, BlackoutHorizRadius, BlackoutVertRadius,
                                                           [&](Vec3 at, Vec3 facing) { return corridor.Reaches(at, facing); });
    if (dark > 0)
        VoxelLightVolume::InvalidateWorldBounds(
            Bounds::Around(origin, Vec3{BlackoutHorizRadius, BlackoutVertRadius, BlackoutHorizRadius} + 1.0f));
}

} // namespace Korvane::Gameplay
