#include "tests/FallingHall.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"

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
    std::vector<uint8_t> page(VoxelStore::PageCells);
    for (int z = 0; z < size.z; z += 16)
        for (int y = 0; y < size.y; y += 16)
            for (int x = 0; x < size.x; x += 16) {
                for (size_t i = 0; i < page.size(); ++i) {
                    const Int3 c = Int3{x, y, z} + Int3{i & 15, i >> 4 & 15, i >> 8} - Wall;
                    const bool open = glm::all(glm::greaterThanEqual(c, Int3{0})) && glm::all(glm::lessThan(c, air));
                    const bool rib = c.z % 32 < 3 || c.y % 40 < 2;
                    const VoxelType wall = c.y < 0                    ? (rib ? VoxelType::PanelDark : VoxelType::FloorPlate)
                                           : rib                      ? VoxelType::ReinforcedMetal
                                           : (c.y / 8 + c.z / 16) % 3 ? VoxelType::Concrete
                                                                      : VoxelType::PanelDark;
                    page[i] = static_cast<uint8_t>(open ? VoxelType::Air : wall);
                }
                rock->SetPage(Int3{x, y, z} / 16, page, 0);
            }
    rock->MarkAllDirty();
    rock->RebuildDirtyNow();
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
    for (int zz = 0; zz < cells.z; ++zz)
        for (int y = 0; y < cells.y; ++y)
            for (int x = 0; x < cells.x; ++x) {
                const bool rail = zz < 2 || zz >= cells.z - 2, deck = y < cells.y / 2;
                if (deck || (rail && (y == cells.y - 1 || x % 8 < 2)))
                    bridge.SetRaw(x, y, zz,
                                  !deck                  ? VoxelType::GirderOrange
                                  : x % 16 < 2           ? VoxelType::ReinforcedMetal
                                  : y == cells.y / 2 - 1 ? VoxelType::FloorPlate
                                                         : VoxelType::CoreSteel);
            }
    bridge.MarkAllDirty();
    bridge.RebuildDirtyNow();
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
    size_t i = 0;
    for (uint8_t& cell : tower.VoxelData()) {
        const Int3 c = tower.Coord(static_cast<int64_t>(i++));
        cell = static_cast<uint8_t>(c.y % 16 < 2 ? VoxelType::ReinforcedMetal : VoxelType::Concrete);
    }
    tower.MarkAllDirty();
    tower.RebuildDirtyNow();
    tower.CollapsesInStages = true;
    return tower;
}
