/*
 * Fills a scene with two loads: drones spread over the view from an eye, and lumps of voxels that
 * drop onto one spot. Each function seeds its own dice with a fixed number and adds its objects
 * under root, so neither needs the other. Drones are placed by asking physics about the walls, so
 * those must be there first.
 */
#include "bench/models/Swarm.h"

#include "engine/physics/LooseBody.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/UlmecEnemyFactory.h"

using namespace Engine;
using namespace Korvane;
using namespace Korvane::Gameplay;
using namespace Korvane::Voxels;

namespace {

// Asks look once for each cell, x fastest, so look may draw dice. Marking the world dirty and
// rebuilding it is left to the caller.
template <class Look>
VoxelWorld& Make(SceneObject& object, int cells, float cellSize, Connectivity connectivity, bool isLoose, Look&& look)
{
    auto& world = object.Add<VoxelWorld>();
    world.Init(Int3(cells), connectivity, false, isLoose, cellSize);
    world.ExcludeFromLightBake = world.GreedyMeshing = world.AmbientOcclusion = true;
    for (int z = 0; z < cells; ++z)
        for (int y = 0; y < cells; ++y)
            for (int x = 0; x < cells; ++x)
                if (const VoxelType type = look(Int3{x, y, z}); type != VoxelType::Air)
                    world.SetRaw(x, y, z, type);
    return world;
}

} // namespace

void Swarm::AddDrones(SceneObject& root, const TestHall::View& view, int count)
{
    Random dice(5);
    const Vec3 way = Normalised(view.target - view.eye), aside = Normalised(glm::cross(Up, way)), up = glm::cross(way, aside);
    for (int i = 0; i < count; ++i) {
        // The order of the tests matters, as multiples of 20 are multiples of 5 too. Twenty drones
        // make 1 Archon, 3 Sentinels, 8 Scouts and 8 Stalkers.
        const UlmecTier tier = i % 20 == 0  ? UlmecTier::Archon
                               : i % 5 == 0 ? UlmecTier::Sentinel
                               : i % 2      ? UlmecTier::Scout
                                            : UlmecTier::Stalker;
        const float radius = UlmecEnemyFactory::Radius(tier);
        Vec3 at;
        // Seeks a place that is clear of walls and in sight of the eye. After 200 misses the last
        // place tried is used as it is, so the count of drones holds.
        for (int tries = 0; tries < 200; ++tries) {
            const float far = dice.Range(8.0f, 60.0f);
            at = view.eye + (way + aside * dice.Range(-0.7f, 0.7f) + up * dice.Range(-0.35f, 0.35f)) * far;
            if (!Physics::Overlaps(at, radius + 0.5f, KorvaneLayers::WallMask) &&
                !Physics::Line(view.eye, at, KorvaneLayers::WallMask))
                break;
        }
        auto* hull = UlmecEnemyFactory::Build(root, tier, at, LookRotation(at - view.eye));
        hull->Object().Get<VoxelDroneAI>()->puppet = true; // it only poses
    }
}

void Swarm::DropRubble(SceneObject& root, int pieces)
{
    constexpr int Cells = 10;
    Random dice(7);
    for (int i = 0; i < pieces; ++i) {
        SceneObject& object = SceneObject::Create("Rubble", root);
        object.SetLayer(KorvaneLayers::Fragment);
        const float height = 3 + 12 * static_cast<float>(i) / static_cast<float>(pieces);
        object.Pose().SetPose(Heap + Vec3{dice.Range(-7.0f, 7.0f), height, dice.Range(-7.0f, 7.0f)}, dice.Rotation());
        const Vec3 axes{dice.Range(0.6f, 1.4f), dice.Range(0.6f, 1.4f), dice.Range(0.6f, 1.4f)};
        VoxelWorld& world = Make(object, Cells, 0.25f, Connectivity::None, true, [&](Int3 cell) {
            // Scaling the axes makes an ellipsoid, thinner where the factor is larger; the draw
            // for each cell shifts the limit of 5.5 by up to 0.7 and roughens the surface.
            const float out = glm::length((Vec3(cell) + 0.5f - Cells * 0.5f) * axes);
            return out > Cells * 0.55f + dice.Range(-0.7f, 0.7f) ? VoxelType::Air
                   : (cell.x + cell.y) % 7                       ? VoxelType::Concrete
                                                                 : VoxelType::CoreSteel;
        });
        world.AmbientOcclusion = false;
        world.MarkAllDirty();
        world.RebuildDirtyNow();
        auto& body = object.Add<LooseBody>();
        // 100 solid cells weigh 6; the lower limit takes over at 8 cells or fewer.
        body.mass = std::max(0.06f * static_cast<float>(world.SolidCount), 0.5f);
        body.damping = 0.1f;
        body.spinDamping = 0.4f;
    }
}
