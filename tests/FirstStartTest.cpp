#include "engine/core/Resources.h"
#include "engine/render/RenderWorld.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"
#include "tests/RenderScene.h"

#include <filesystem>
#include <gtest/gtest.h>

using namespace Engine;
namespace fs = std::filesystem;

namespace {

/// An empty cache folder for the OpenGL driver, as on a machine on which the game never ran.
struct NewMachine {
    const fs::path folder = fs::temp_directory_path() / fmt::format("korvane-first-start-{}", getpid());
    const fs::path cache = folder / "mesa_shader_cache", list = cache / "korvane";

    NewMachine()
    {
        fs::create_directories(cache);
        setenv("MESA_SHADER_CACHE_DIR", folder.c_str(), 1);
    }
    ~NewMachine()
    {
        unsetenv("MESA_SHADER_CACHE_DIR");
        fs::remove_all(folder);
    }

    /// Counts the programs compiled after the game had finished compiling ahead. The driver writes its files a little later.
    int Late() const
    {
        const auto finished = fs::last_write_time(list) + std::chrono::seconds(1);
        int late = 0;
        for (const auto& entry : fs::recursive_directory_iterator(cache))
            late += entry.is_regular_file() && entry.last_write_time() > finished;
        return late;
    }
};

} // namespace

TEST(FirstStart, CompilesWhatAFlightNeedsBeforeItBegins)
{
    const NewMachine machine;
    // At another size of the scene, 320 × 192 instead of 1280 × 720, the driver would compile all programs of cells once more.
    const std::string fly =
        fmt::format("'{}' -scene CampaignFloatingCity -frametimes -seconds 3 -size 640x384 -scale 0.5 >'{}' 2>&1",
                    (fs::path(Resources::Root()).parent_path() / "korvane").string(), (machine.folder / "log").string());
    ASSERT_EQ(std::system(fly.c_str()), 0);
    ASSERT_TRUE(fs::exists(machine.list));
    EXPECT_LE(machine.Late(), 8) << "of some 170";
    const auto written = fs::last_write_time(machine.list);
    ASSERT_EQ(std::system(fly.c_str()), 0);
    EXPECT_EQ(fs::last_write_time(machine.list), written) << "compiled ahead what was compiled before";
}

TEST(FirstStart, LeavesThePictureAsItIsAndCanBeBrokenOff)
{
    Play play;
    RenderScene scene;
    scene.Box({0, 0, 5}, Vec3{2}, {1, 0.5f, 0.2f, 1});
    scene.Beam({-1, 0, 3}, {1, 1, 4}, 0.1f, {0.2f, 1, 1, 1});
    scene.Lamp({2, 2, 2}, Vec4{1}, 10, 10);
    SceneObject& later = SceneObject::Create("Lamp that is off");
    later.Add<SpotLight>().shadows = true;
    later.SetActive(false);
    auto& crate = SceneObject::Create("Crate").Add<Korvane::Voxels::VoxelWorld>();
    crate.Init({4, 4, 4}, Korvane::Voxels::Connectivity::None);
    for (int cell = 0; cell < 64; ++cell)
        crate.SetRaw(crate.Coord(cell), Korvane::Voxels::VoxelType::HullWhite);
    crate.MarkAllDirty();
    crate.RebuildDirtyNow();
    crate.Object().Pose().SetPosition({-3, -1, 4});
    const auto shaft = Material::Create("Hidden/Korvane/VolumetricKeyLight", "Shaft");
    play.Frame();
    const NewMachine machine;
    RenderWorld& world = RenderWorld::The();
    GuiDrawList nothing;
    const auto picture = [&](bool getsReady, bool covered) {
        EXPECT_TRUE(world.Open({.width = 320, .height = 180, .headless = true, .scale = 1, .getsReady = getsReady}));
        world.SetCovered(covered);
        world.ExpectScene();
        for (int frame = covered ? 38 : 0; frame < 40; ++frame) { // the first is the one shown while a scene is built
            world.ShowShafts(shaft);
            world.Describe();
            world.Submit(nothing);
        }
        const Picture shown = world.Capture();
        world.Close();
        return shown.pixels;
    };
    const auto usual = picture(false, false);
    picture(true, true); // the player quits at once
    EXPECT_EQ(fs::file_size(machine.list), 0) << "remembers what wasn't compiled";
    EXPECT_EQ(picture(true, false), usual);
    EXPECT_GT(fs::file_size(machine.list), 0);
    EXPECT_TRUE(play.Complaints().empty());
}
