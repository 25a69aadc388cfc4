#include "bench/models/Swarm.h"

#include "engine/physics/LooseBody.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "game/common/KorvaneLayers.h"

using namespace Engine;
using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

constexpr float Cell = 0.125f;

/// Plates over a frame, with core, eye and engine; hollow, as drones are.
VoxelType Hull(Int3 cell, float radius)
{
    const Vec3 from = Vec3(cell) + 0.5f - radius;
    const float out = glm::length(from * Vec3{1, 1.35f, 1}) / radius;
    if (out < 0.22f)
        return VoxelType::RobotCore;
    if (out < 0.5f && std::min(std::abs(from.x), std::abs(from.y)) < 1.1f)
        return VoxelType::ReinforcedMetal;
    if (out > 0.62f && out < 0.8f)
        return from.z < -radius * 0.6f ? VoxelType::SpawnerRed : VoxelType::ReinforcedMetal;
    if (out >= 0.8f && out < 1 && (cell.x / 3 + cell.y / 4 + cell.z / 5) % 4)
        return VoxelType::RobotArmor;
    const bool wing = std::abs(from.y) < 2 && std::abs(from.x) > radius * 0.5f && out < 1.3f && cell.x % 4 < 2;
    return !wing ? VoxelType::Air : from.z > 0 ? VoxelType::Thruster : VoxelType::RobotArmor;
}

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

void AddDrone(SceneObject& root, Vec3 centre, Quat turn, float radius)
{
    const int cells = std::max(6, Round(2 * radius / Cell));
    SceneObject& object = SceneObject::Create("Drone", root);
    object.SetLayer(KorvaneLayers::Enemy);
    object.Pose().SetPose(centre - turn * Vec3(radius), turn);
    VoxelWorld& world = Make(object, cells, Cell, Connectivity::Core, false,
                             [&](Int3 cell) { return Hull(cell, static_cast<float>(cells) * 0.5f); });
    world.EmissionScale = 2.6f;
    world.ShaderJitter = 0.6f;
    world.Weathering = 0.2f;
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    object.Add<LooseBody>().SetKinematic(true);
    SceneObject& lamp = SceneObject::Create("Light", object);
    lamp.Pose().SetLocalPosition({radius, radius, -0.25f});
    auto& light = lamp.Add<PointLight>();
    light.color = {0.76f, 0.16f, 1, 1};
    light.intensity = 1.35f;
    light.range = 4;
}

} // namespace

void Swarm::AddDrones(SceneObject& root, const TestHall::View& view, int count)
{
    Random dice(5);
    const Vec3 way = Normalised(view.target - view.eye), aside = Normalised(glm::cross(Up, way)), up = glm::cross(way, aside);
    for (int i = 0; i < count; ++i) {
        const float radius = i % 20 == 0 ? 2.85f : i % 5 == 0 ? 1.85f : i % 2 ? 0.9f : 1.5f;
        Vec3 at;
        for (int tries = 0; tries < 200; ++tries) {
            const float far = dice.Range(8.0f, 60.0f);
            at = view.eye + (way + aside * dice.Range(-0.7f, 0.7f) + up * dice.Range(-0.35f, 0.35f)) * far;
            if (!Physics::Overlaps(at, radius + 0.5f, KorvaneLayers::WallMask) &&
                !Physics::Line(view.eye, at, KorvaneLayers::WallMask))
                break;
        }
        AddDrone(root, at, LookRotation(at - view.eye), radius);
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
            const float out = glm::length((Vec3(cell) + 0.5f - Cells * 0.5f) * axes);
            return out > Cells * 0.55f + dice.Range(-0.7f, 0.7f) ? VoxelType::Air
                   : (cell.x + cell.y) % 7                       ? VoxelType::Concrete
                                                                 : VoxelType::CoreSteel;
        });
        world.AmbientOcclusion = false;
        world.MarkAllDirty();
        world.RebuildDirtyNow();
        auto& body = object.Add<LooseBody>();
        body.mass = std::max(0.06f * static_cast<float>(world.SolidCount), 0.5f);
        body.damping = 0.1f;
        body.spinDamping = 0.4f;
    }
}
