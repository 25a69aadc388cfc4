/*
 * Answers where there is rock and where there is room, by sampling cells at points. `MarchSolid`
 * steps along a ray through the worlds it may meet and gathers runs of rock. `IsSolidStructureAt`
 * probes a few points around a position in `StaticSolids`, and `EnsureOpenAir` calls it for one
 * candidate place after another, together with a physics overlap test. None of them changes a
 * world.
 */
#include "engine/core/SceneObject.h"
#include "engine/physics/MovingBody.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Sane.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

float VoxelScene::MarchSolid(Vec3 origin, Vec3 dir, float range, float maxSolid, std::vector<Vec2>& stretches, bool structureOnly)
{
    constexpr float Step = 0.1f, Gap = 0.3f; // a gap no wider than this doesn't end a stretch
    stretches.clear();
    if (!IsSane(range) || !IsSane(origin) || !IsSane(dir))
        return 0;
    // Nothing to march: a range of -2 comes back as -2, and a range of 5 with no rock allowed
    // gives 0. `maxSolid` may be infinite, which lifts that limit.
    if (range < 0 || !(maxSolid > 0))
        return std::min(range, 0.0f);
    dir = Normalised(dir);

    struct Candidate {
        const VoxelWorld* world;
        Vec3 start, step; ///< the ray in its cells
    };
    // Worlds are chosen and the ray is turned into their cells once, before the march, so that a
    // sample costs only a multiplication and a lookup per world.
    std::vector<Candidate> candidates;
    for (const Ref<VoxelWorld>& world : All) {
        if (!world || !world->IsInitialized() || !world->IsActive() || world->retired)
            continue;
        const int layer = world->Object().Layer();
        // The first test drops a world whose layer bit is not in the weapon mask.
        if ((1 << layer & ~KorvaneLayers::PlayerWeaponMask) || (structureOnly && world->IsCombatTarget()) ||
            !world->WorldBounds().Ray(origin, dir, range))
            continue;
        const Transform& pose = world->Pose();
        candidates.push_back(
            {world.Get(), pose.PointToLocal(origin) / world->voxelSize, pose.VectorToLocal(dir) / world->voxelSize});
    }

    // `t` is the distance marched, while `solid` adds up only the samples that hit. Hits at 1.0
    // and 1.3 with air between make one run from 1.0 to 1.4, but just 0.2 of solid.
    float t = 0, solid = 0, start = 0, last = -1; // `last` solid sample of the open stretch
    const auto close = [&] {
        if (last >= 0)
            stretches.push_back({start, last + Step});
        last = -1;
    };
    for (; t <= range && solid < maxSolid; t += Step) {
        if (HasProtectedOverlap(origin + dir * t, 0))
            break;
        // Samples also fall outside a candidate's grid, so `Get` is asked for cells beyond its
        // edges. Worlds that overlap count once per sample.
        const bool hit = std::any_of(candidates.begin(), candidates.end(), [&](const Candidate& c) {
            return c.world->Get(Int3(glm::floor(c.start + c.step * t))) != VoxelType::Air;
        });
        if (hit) {
            if (last < 0)
                start = t;
            last = t;
            solid += Step;
        } else if (t > last + Gap) {
            close();
        }
    }
    // The march may end inside rock, at a limit or a protected sphere; this stores the run still
    // open and does nothing if there is none.
    close();
    // The last step can carry `t` past the range.
    return std::min(t, range);
}

bool VoxelScene::IsSolidStructureAt(Vec3 worldPos, float radius, const SceneObject* ignoreRoot)
{
    const float reach = radius * 0.72f;
    int surrounding = 0; // worlds that stand for all the rock around them
    bool insideOne = false;
    for (const Ref<VoxelWorld>& world : StaticSolids) {
        if (!world || !world->IsInitialized() || world->retired || world->dynamicBody || world->passable)
            continue;
        const Bounds& bounds = world->WorldBounds(); // asked first: most are elsewhere
        // A world with solid surroundings can't be skipped by distance, because it matters most
        // when the point lies outside its bounds.
        if (!world->outsideSolid && bounds.SquaredDistance(worldPos) > reach * reach)
            continue;
        const int layer = world->Object().Layer();
        if (layer == KorvaneLayers::Enemy || layer == KorvaneLayers::Fragment ||
            (ignoreRoot && world->Object().IsUnder(*ignoreRoot)) ||
            (world->connectivity == Voxels::Connectivity::Core && world->Object().Get<MovingBody>()))
            continue;
        if (world->outsideSolid) {
            ++surrounding;
            insideOne |= bounds.Contains(worldPos);
        }
        if (world->ContainsSolidAtWorld(worldPos))
            return true;
        // The six side probes sit at 0.72 of the radius: 0.36 m for a radius of 0.5. For tiny
        // things the centre alone decides.
        if (reach > 0.05f)
            for (const Vec3 side : {Right, Left, Up, Down, Forward, Back})
                if (world->ContainsSolidAtWorld(worldPos + side * reach))
                    return true;
    }
    // No cell was hit. The point still counts as buried if exactly one world with solid
    // surroundings was met and the point is outside it; with several such worlds, the outside of
    // one says nothing.
    if (surrounding != 1 || insideOne)
        return false;
    const Camera* camera = Camera::Main();
    return !camera || camera->clear != Camera::Clear::Sky; // under a sky, the outside is air
}

Vec3 VoxelScene::EnsureOpenAir(Vec3 desired, float radius, float searchRadius, const SceneObject* ignoreRoot)
{
    constexpr float Nearest = 1.2f;
    constexpr int Shells = 4;
    QueryFilter walls(KorvaneLayers::StructureMask);
    walls.backFaces = true;
    const auto isFree = [&](Vec3 at) {
        return !IsSolidStructureAt(at, radius, ignoreRoot) && !Physics::Overlaps(at, radius, walls);
    };
    if (isFree(desired))
        return desired;
    for (int shell = 0; shell < Shells; ++shell) {
        // The four shells are evenly spaced: a search radius of 4.2 tries 1.2, 2.2, 3.2 and 4.2 m,
        // nearest first, with 26 directions each.
        const float distance = Nearest + (searchRadius - Nearest) * shell / (Shells - 1);
        for (int x = -1; x <= 1; ++x)
            for (int y = -1; y <= 1; ++y)
                for (int z = -1; z <= 1; ++z) {
                    const Vec3 at = desired + Normalised(Vec3(x, y, z)) * distance;
                    // The middle of the 3 by 3 by 3 pattern has no direction and is passed over.
                    if ((x || y || z) && isFree(at))
                        return at;
                }
    }
    // Callers can't tell this from a free `desired`; those who must know have to test the place
    // themselves.
    return desired;
}

} // namespace Korvane::Voxels
