#include "game/building/BareRoom.h"

#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "game/building/BuildingKit.h"

namespace Korvane::Sandbox {
namespace {

using Voxels::VoxelType;

constexpr Int3 Size{80, 36, 112}; // cells, walls included
constexpr int Wall = 4;
constexpr Vec3 Start{10, 3.5f, 6}; // the craft's place, from the corner
constexpr int RibEvery = 16;

/// How deep a cell lies in the wall, from the air: 0 is the face one sees, below 0 is air.
int DepthInWall(Int3 c)
{
    const Int3 toFar = Size - 1 - c;
    return Wall - 1 - std::min({c.x, c.y, c.z, toFar.x, toFar.y, toFar.z});
}

VoxelType CellAt(Int3 c)
{
    const bool floor = c.y < Wall, ceiling = c.y >= Size.y - Wall;
    const bool rib = c.z % RibEvery < 2;
    const int fromMiddle = std::abs(c.x - Size.x / 2);
    const int depth = DepthInWall(c);
    if (depth != 0)
        return depth < 0 ? VoxelType::Air : VoxelType::Concrete;
    if (floor)
        return fromMiddle == 12 && c.z % RibEvery < 5 ? VoxelType::AccentStrip
               : rib                                  ? VoxelType::PanelDark
                                                      : VoxelType::FloorPlate;
    if (ceiling)
        return fromMiddle < 2 && !rib ? VoxelType::LightPanel : VoxelType::PanelDark;
    return rib ? VoxelType::ReinforcedMetal : c.y < Wall + 6 ? VoxelType::PanelDark : VoxelType::PanelLight;
}

} // namespace

BareRoom BareRoom::Build(SceneObject& root, std::string_view level, Vec3 start)
{
    const Vec3 corner = start - Start;
    Voxels::VoxelWorld& world = Building::NewTerrain(root, "Bare Room", corner, Size);
    world.ShaderJitter = 0.8f;
    world.Weathering = 0.3f;
    world.Fill([](Voxels::ChunkCells& chunk) { chunk.Each(CellAt); });

    BareRoom room;
    room.world = world;
    room.space = {corner + Wall * Building::VoxelSize, corner + Vec3(Size - Wall) * Building::VoxelSize};
    for (float z = room.space.min.z + 4; z < room.space.max.z; z += 6, ++room.lights)
        Building::AddLight(root, "Bare Room Lamp", {room.space.Centre().x, room.space.max.y - 1, z}, {0.75f, 0.86f, 1, 1}, 5, 15);
    Log::Info("The {} has no builder yet: a bare room stands in for it", level);
    return room;
}

} // namespace Korvane::Sandbox
