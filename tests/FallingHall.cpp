#include "tests/FallingHall.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"
#include "game/voxels/ChunkCells.h"

using namespace Engine;
using namespace Korvane::Voxels;

namespace {

constexpr float Cell = 0.25f;
constexpr int Wall = 8; // cells

} // namespace

FallingHall::FallingHall(bool lamps) : root(SceneObject::Create("Hall")), chamber(SceneObject::Create("Chamber", root))
{
    VoxelWorld::FragmentParent = root;
    BuildShell();
    if (!lamps)
        return;
    for (const float z : {-18.0f, 0.0f, 18.0f})
        for (const float side : {-1.0f, 1.0f}) {
            Lamp({side * 17, 6, z}, {1, 0.62f, 0.3f, 1}, 9, 20);
            Lamp({side * 17, 30, z}, {0.55f, 0.75f, 1, 1}, 12, 26);
        }
}

void FallingHall::BuildShell()
{
    const Int3 air{Vec3{Width, Height, Length} / Cell}, size = (air + 2 * Wall + 15) / 16 * 16;
    SceneObject& object = SceneObject::Create("Rock", root);
    object.Pose().SetPosition(-Vec3{air.x * 0.5f + Wall, Wall, air.z * 0.5f + Wall} * Cell);
    rock = &object.Add<VoxelWorld>();
    rock->Init(size, Connectivity::None, true, false, Cell, true);
    rock->GreedyMeshing = rock->AmbientOcclusion = true;
    rock->ShaderJitter = 0.8f;
    rock->Weathering = 0.4f;
    rock->Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 cell) {
            const Int3 c = cell - Wall;
            if (glm::all(glm::greaterThanEqual(c, Int3{0})) && glm::all(glm::lessThan(c, air)))
                return VoxelType::Air;
            const bool rib = c.z % 32 < 3 || c.y % 40 < 2, plate = (c.y / 8 + c.z / 16) % 3 == 0;
            if (c.y < 0)
                return rib ? VoxelType::PanelDark : VoxelType::FloorPlate;
            return rib ? VoxelType::ReinforcedMetal : plate ? VoxelType::PanelDark : VoxelType::Concrete;
        });
    });
}

void FallingHall::Lamp(Vec3 at, Color color, float intensity, float range)
{
    SceneObject& object = SceneObject::Create("Lamp", root);
    object.Pose().SetPosition(at);
    auto& lamp = object.Add<PointLight>();
    lamp.color = color;
    lamp.intensity = intensity;
    lamp.range = range;
}

Korvane::Gameplay::ReactorCore& FallingHall::HangServerCore()
{
    return Korvane::Gameplay::ReactorCore::BuildServerCore(chamber, {0, Height, 0}, 13, 7, "SERVER CORE");
}

VoxelWorld& FallingHall::LayBridge(float height, float z, Int3 cells)
{
    SceneObject& object = SceneObject::Create("Bridge", chamber);
    object.Pose().SetPosition({-cells.x * Cell / 2, height, z - cells.z * Cell / 2});
    auto& bridge = object.Add<VoxelWorld>();
    bridge.Init(cells, Connectivity::Ground, false, false, Cell);
    bridge.GreedyMeshing = bridge.AmbientOcclusion = true;
    bridge.ShaderJitter = 0.7f;
    bridge.Weathering = 0.4f;
    bridge.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 c) {
            const bool side = c.z < 2 || c.z >= cells.z - 2, deck = c.y < cells.y / 2;
            if (!deck)
                return side && (c.y == cells.y - 1 || c.x % 8 < 2) ? VoxelType::GirderOrange : VoxelType::Air;
            return c.x % 16 < 2             ? VoxelType::ReinforcedMetal
                   : c.y == cells.y / 2 - 1 ? VoxelType::FloorPlate
                                            : VoxelType::CoreSteel;
        });
    });
    bridge.CollapsesInStages = true;
    bridge.AnchorBothEnds(0, 8);
    return bridge;
}

VoxelWorld& FallingHall::RaiseTower(Vec3 foot, Int3 cells, Connectivity rule)
{
    SceneObject& object = SceneObject::Create("Tower", chamber);
    object.Pose().SetPosition(foot - Vec3{cells.x, 0, cells.z} * (Cell / 2));
    auto& tower = object.Add<VoxelWorld>();
    tower.Init(cells, rule, false, false, Cell);
    tower.GreedyMeshing = tower.AmbientOcclusion = true;
    tower.ShaderJitter = 0.7f;
    tower.Fill([](ChunkCells& chunk) {
        chunk.Each([](Int3 c) { return c.y % 16 < 2 ? VoxelType::ReinforcedMetal : VoxelType::Concrete; });
    });
    tower.CollapsesInStages = true;
    return tower;
}
