#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/CellRenderer.h"
#include "engine/render/RenderWorld.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VolumetricKeyLight.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"
#include "tests/RenderScene.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane;
using enum Voxels::VoxelType;

namespace {

Voxels::VoxelWorld& World(Int3 cells, float cellSize, bool outsideSolid, SceneObject& parent)
{
    auto& world = SceneObject::Create("World", parent).Add<Voxels::VoxelWorld>();
    world.Init(cells, Voxels::Connectivity::None, outsideSolid, false, cellSize);
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.ShaderJitter = world.Weathering = 0.5f;
    return world;
}

void Fill(Voxels::VoxelWorld& world, Int3 from, Int3 to, Voxels::VoxelType type)
{
    for (int z = from.z; z < to.z; ++z)
        for (int y = from.y; y < to.y; ++y)
            for (int x = from.x; x < to.x; ++x)
                world.SetRaw(x, y, z, type);
}

void Finish(Voxels::VoxelWorld& world)
{
    world.MarkAllDirty();
    world.RebuildDirtyNow();
}

/// A hall of 23 × 9 × 30 m with everything that is drawn in another way without a graphics card: plain, hot, glowing and crystal
/// cells, a body so far away that it has a simpler shape, lamps and their shadows, the light of glowing cells, a blast's fire and
/// smoke, a shaft of light in dusty air.
struct FightInAHall {
    RenderScene scene;

    FightInAHall()
    {
        scene.camera.Pose().SetPose({12, 4.5f, 2}, Euler(8, 4, 0));
        SceneObject& level = SceneObject::Create("Level");
        Voxels::VoxelWorld& hall = World({100, 44, 128}, 0.25f, true, level);
        Fill(hall, {0, 0, 0}, hall.Dims, Concrete);
        Fill(hall, {4, 4, 4}, {96, 40, 124}, Air);
        for (int i = 0; i < 3; ++i) {
            Fill(hall, {20 + 24 * i, 4, 60}, {25 + 24 * i, 40, 65}, i == 1 ? HullWhite : CoreSteel);
            Fill(hall, {10 + 30 * i, 39, 30}, {16 + 30 * i, 40, 100}, LightPanel);
            Fill(hall, {30 + 16 * i, 4, 44}, {32 + 16 * i, 9 + i, 46}, CrystalCyan);
        }
        Finish(hall);
        Voxels::VoxelLightVolume::BuildForRoot(level);

        Voxels::VoxelWorld& drone = World({24, 12, 24}, 0.1f, false, SceneObject::Create("Drone"));
        Fill(drone, {0, 0, 0}, drone.Dims, CoreSteel);
        for (int i = 2; i < 22; i += 4)
            Fill(drone, {i, 0, 0}, {i + 2, 12, 1}, Air);
        Fill(drone, {10, 4, 0}, {14, 8, 1}, GlowingOre);
        Finish(drone);
        drone.Object().Pose().SetPose({14, 4, 26}, Euler(10, 20, 0));

        scene.Box({8.5f, 2, 9}, Vec3{1.5f}, {1, 0.5f, 0.2f, 1}).Pose().SetRotation(Euler(20, 30, 0));
        scene.Beam({6, 2, 8}, {18, 6, 20}, 0.2f, {0, 1, 1, 1});
        scene.Lamp({15, 3, 7}, {1, 0.8f, 0.6f, 1}, 10, 12);
        auto& key = SceneObject::Create("Key").Add<SpotLight>();
        key.Pose().SetPose({4, 8, 5}, LookRotation({0.4f, -0.35f, 1}));
        key.shadows = true;
        key.intensity = 900;
        key.range = 60;
        key.outerAngle = 70;
        FX::VolumetricKeyLight::Attach(&key)->density = 0.015f;
        hall.CarveSphere({9, 1, 11}, 1.4f, {});
        hall.CarveSphere({17.5f, 5, 15.5f}, 1, {});
        SceneObject::Create("Effects").Add<FX::FxSystem>().Explosion({16, 3, 13}, 1, {1, 0.46f, 0.12f, 1});
    }
};

/// Sets an environment variable for the driver, and restores it at the end.
class DriverSetting {
public:
    DriverSetting(const char* name, const char* value) : name(name) { setenv(name, value, 1); }
    ~DriverSetting() { unsetenv(name); }
    DriverSetting(const DriverSetting&) = delete;

private:
    const char* name;
};

} // namespace

TEST(RenderedFight, LooksTheSameDrawnByCardsAndProcessors)
{
    Play play(true);
    FightInAHall fight;
    play.Seconds(0.25f);
    while (Voxels::VoxelLightVolume::Active()->HasPendingWork()) // light through the fresh holes takes its time on a busy machine
        play.Frame();
    Time::SetScale(0);
    const auto show = [&] {
        play.Frames(8);
        return RenderWorld::The().Capture();
    };
    const Picture drawn = show();

    const DriverSetting card("force_gl_renderer", "A card"); // makes Mesa's software renderer pass for a graphics card
    for (const bool embedded : {false, true}) {
        RenderWorld::The().Close();
        ASSERT_TRUE(RenderWorld::The().Open(
            {.width = 320, .height = 180, .headless = true, .title = "Card", .scale = 1, .embedded = embedded}));
        const Picture picture = show();
        ASSERT_EQ(picture.pixels.size(), drawn.pixels.size());
        constexpr int HardlyVisible = 6;
        size_t others = 0;
        for (size_t i = 0; i < drawn.pixels.size(); ++i)
            others += std::abs(picture.pixels[i] - drawn.pixels[i]) > HardlyVisible;
        // At the cells' edges, software and graphics cards round a pixel's middle differently.
        EXPECT_LE(others, drawn.pixels.size() / 500) << (embedded ? "OpenGL ES" : "OpenGL");
    }
    EXPECT_TRUE(play.Complaints().empty());
}
