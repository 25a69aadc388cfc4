#include "game/building/BareRoom.h"

#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"

namespace Korvane::Sandbox {
namespace {

using Voxels::VoxelType;

constexpr float Cell = 0.25f;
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

VoxelType WallCell(Int3 c)
{
    const bool floor = c.y < Wall, ceiling = c.y >= Size.y - Wall;
    const bool rib = c.z % RibEvery < 2;
    const int fromMiddle = std::abs(c.x - Size.x / 2);
    if (DepthInWall(c) > 0)
        return VoxelType::Concrete;
    if (floor)
        return fromMiddle == 12 && c.z % RibEvery < 5 ? VoxelType::AccentStrip
               : rib                                  ? VoxelType::PanelDark
                                                      : VoxelType::FloorPlate;
    if (ceiling)
        return fromMiddle < 2 && !rib ? VoxelType::LightPanel : VoxelType::PanelDark;
    return rib ? VoxelType::ReinforcedMetal : c.y < Wall + 6 ? VoxelType::PanelDark : VoxelType::PanelLight;
}

void AddLamp(SceneObject& root, Vec3 at)
{
    SceneObject& object = SceneObject::Create("Bare Room Lamp", root);
    object.Pose().SetPosition(at);
    auto& lamp = object.Add<PointLight>();
    lamp.color = {0.75f, 0.86f, 1, 1};
    lamp.intensity = 5;
    lamp.range = 15;
}

} // namespace

BareRoom BareRoom::Build(SceneObject& root, std::string_view level, Vec3 start)
{
    const Vec3 corner = start - Start;
    SceneObject& object = SceneObject::Create("Bare Room", root);
    object.Pose().SetPosition(corner);
    auto& world = object.Add<Voxels::VoxelWorld>();
    world.Init(Size, Voxels::Connectivity::None, true, false, Cell);
    for (int z = 0; z < Size.z; ++z)
        for (int y = 0; y < Size.y; ++y)
            for (int x = 0; x < Size.x; ++x)
                if (DepthInWall({x, y, z}) >= 0)
                    world.SetRaw(x, y, z, WallCell({x, y, z}));
    world.GreedyMeshing = world.AmbientOcclusion = true;
    world.ShaderJitter = 0.8f;
    world.Weathering = 0.3f;
    world.MarkAllDirty();
    world.RebuildDirtyNow();

    BareRoom room;
    room.world = world;
    room.space = {corner + Wall * Cell, corner + Vec3(Size - Wall) * Cell};
    for (float z = room.space.min.z + 4; z < room.space.max.z; z += 6, ++room.lights)
        AddLamp(root, {room.space.Centre().x, room.space.max.y - 1, z});
    Log::Info("The {} has no builder yet: a bare room stands in for it", level);
    return room;
}

} // namespace Korvane::Sandbox
