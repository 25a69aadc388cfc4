#include "engine/core/Random.h"
#include "engine/core/Resources.h"
#include "engine/core/Scenes.h"
#include "engine/physics/Collider.h"
#include "engine/render/Particles.h"
#include "engine/render/RenderWorld.h"
#include "tests/Play.h"
#include "tests/RenderScene.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace Engine;

namespace {

constexpr Color White{1, 1, 1, 1}, Red{1, 0, 0, 1}, Green{0, 1, 0, 1};

/// The colour in the middle of the picture that the scene shows now.
Int3 Middle(Play& play)
{
    play.Frame();
    const Picture picture = RenderWorld::The().Capture();
    const uint8_t* pixel = picture.At(picture.size.x / 2, picture.size.y / 2);
    return {pixel[0], pixel[1], pixel[2]};
}

MeshRenderer& Flat(std::shared_ptr<Mesh> mesh, Vec3 at, Color color)
{
    auto& flat = SceneObject::Create("Flat").Add<MeshRenderer>();
    flat.mesh = std::move(mesh);
    flat.material = Material::Create("Unlit", "Flat");
    flat.overrides.Set("_BaseColor", color);
    flat.Pose().SetPosition(at);
    return flat;
}

/// Two triangles that turn clockwise for who looks along +z.
std::shared_ptr<Mesh> Sheet(float half)
{
    static constexpr Mesh::Field Layout[] = {{Mesh::Attribute::Position, Mesh::Type::Float3, 0}};
    const Vec3 corners[] = {{-half, -half, 0}, {-half, half, 0}, {half, half, 0}, {half, -half, 0}};
    const uint16_t indices[] = {0, 1, 2, 0, 2, 3};
    auto sheet = Mesh::Create("Sheet");
    sheet->SetVertices<Vec3>(Layout, corners);
    sheet->SetIndices(std::span<const uint16_t>(indices));
    return sheet;
}

} // namespace

TEST(Render, ShowsOnlyTrianglesThatTurnClockwise)
{
    Play play(true);
    RenderScene scene;
    MeshRenderer& sheet = Flat(Sheet(1), {0, 0, 3}, Green);
    EXPECT_GT(Middle(play).g, 200);
    sheet.Pose().SetRotation(Euler(0, 180, 0));
    EXPECT_EQ(Middle(play), Int3(0));
    sheet.Pose().SetLocalScale(Vec3{-1, 1, 1}); // mirrored along itself it still looks away ...
    EXPECT_EQ(Middle(play), Int3(0));
    sheet.Pose().SetLocalScale(Vec3{1, 1, -1}); // ... and mirrored through itself toward the camera
    EXPECT_GT(Middle(play).g, 200);
    EXPECT_TRUE(play.Complaints().empty());
}

TEST(Render, TellsSurfacesApart18MillimetresBehindEachOtherAt200Metres)
{
    Play play(true);
    Scenes::Around().fog = false;
    RenderScene scene;
    scene.camera.nearest = 0.05f;
    scene.camera.farthest = 12000;
    Flat(Sheet(4000), {0, 0, 11000}, White); // scenery behind it all
    const Quat slanted = Euler(35, 50, 0);
    Flat(Sheet(200), {0, 0, 200}, Green).Pose().SetRotation(slanted);
    Flat(Sheet(200), Vec3{0, 0, 200} + slanted * Vec3{0, 0, 0.018f}, Red).Pose().SetRotation(slanted);
    play.Frame();
    const Picture picture = RenderWorld::The().Capture();
    int red = 0, green = 0;
    for (size_t i = 0; i < picture.pixels.size(); i += 4) {
        red += picture.pixels[i] > 100 && picture.pixels[i + 1] < 100;
        green += picture.pixels[i + 1] > 100 && picture.pixels[i] < 100;
    }
    EXPECT_GT(green, 10000);
    EXPECT_EQ(red, 0);
}

TEST(Render, DrawsTheSamePictureWithBothKindsOfOpenGl)
{
    Play play;
    RenderScene scene;
    scene.Box({0, 0, 5}, Vec3{2}, {1, 0.5f, 0.2f, 1}).Pose().SetRotation(Euler(20, 30, 0));
    scene.Lamp({2, 2, 2}, White, 10, 10);
    scene.Beam({-2, 0, 3}, {2, 1, 3}, 0.2f, {0, 1, 1, 1});
    auto& smoke = SceneObject::Create("Smoke").Add<ParticleSystem>();
    smoke.material = Material::Create("Korvane/Smoke", "Smoke");
    smoke.Emit({.position = {1, 0, 3}, .size = 2});
    play.Frame();
    Picture pictures[2];
    for (const bool embedded : {false, true}) {
        ASSERT_TRUE(RenderWorld::The().Open({.width = 320, .height = 180, .headless = true, .title = "Test", .scale = 1, .embedded = embedded}));
        RenderWorld::The().Describe();
        RenderWorld::The().Submit();
        pictures[embedded] = RenderWorld::The().Capture();
        RenderWorld::The().Close();
    }
    ASSERT_EQ(pictures[0].pixels.size(), pictures[1].pixels.size());
    int brightest = 0, difference = 0;
    for (size_t i = 0; i < pictures[0].pixels.size(); ++i)
        if (i % 4 != 3) {
            brightest = std::max<int>(brightest, pictures[0].pixels[i]);
            difference = std::max(difference, std::abs(pictures[0].pixels[i] - pictures[1].pixels[i]));
        }
    EXPECT_GT(brightest, 200);
    EXPECT_LE(difference, 2);
    EXPECT_TRUE(play.Complaints().empty());
}

TEST(Render, EveryShaderCompiles)
{
    Play play(true);
    RenderScene scene;
    for (const auto& entry : std::filesystem::directory_iterator(Resources::Root() + "/Shaders")) {
        std::ifstream file(entry.path());
        const std::string text{std::istreambuf_iterator<char>(file), {}};
        if (text.find("vec4 Fragment()") == text.npos || text.find("PASS") != text.npos || text.find("layout(location") != text.npos)
            continue; // parts of others, and those with passes and vertices of their own
        MeshRenderer& box = scene.Box({0, 0, 5}, One, White);
        box.material = Material::Create(entry.path().stem().string(), "Test");
        LineRenderer& line = scene.Beam({-1, 0, 4}, {1, 0, 4}, 0.1f, White);
        line.material = box.material;
    }
    play.Frames(2);
    RenderWorld::The().Capture();
    EXPECT_TRUE(play.Complaints().empty()) << play.Complaints().front();
}

TEST(Render, FallsBackToAPlainLookWhereAShaderIsMissing)
{
    Play play(true);
    RenderScene scene;
    MeshRenderer& sheet = Flat(Sheet(1), {0, 0, 3}, Green);
    sheet.material = Material::Create("Korvane/NoSuchThing", "Lost");
    EXPECT_EQ(sheet.material->Name(), "Lost");
    EXPECT_GT(Middle(play).g, 200);
    ASSERT_EQ(play.Complaints().size(), 1u);
    EXPECT_EQ(play.Complaints()[0], "[Korvane] Shader 'Korvane/NoSuchThing' not found.");
}

TEST(Render, WritesScreenshots)
{
    Play play(true);
    RenderScene scene;
    Flat(Sheet(1), {0, 0, 3}, Green);
    play.Frame();
    const std::string path = (std::filesystem::temp_directory_path() / "korvane-screenshot.png").string();
    ASSERT_TRUE(App::Screenshot(path));
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    const Picture picture = Png::Read(std::as_bytes(std::span(bytes)));
    ASSERT_EQ(picture.size, Int2(320, 180));
    EXPECT_GT(picture.At(160, 90)[1], 200);
    EXPECT_LT(picture.At(10, 10)[1], 20);
    std::filesystem::remove(path);
    EXPECT_FALSE(App::Screenshot("/nowhere/at/all.png"));
}

TEST(Particles, BounceOffWhatIsSolidAndDie)
{
    Play play;
    SceneObject& floor = SceneObject::Create("Floor");
    floor.Add<BoxCollider>().Set({0, -0.5f, 0}, {100, 1, 100});
    auto& sparks = SceneObject::Create("Sparks").Add<ParticleSystem>();
    sparks.most = 300;
    sparks.gravity = 1;
    sparks.collides = true;
    play.Frame();
    for (int i = 0; i < 400; ++i)
        sparks.Emit({.position = {0, 1, 0}, .velocity = EffectRandom().OnUnitSphere() * 15.0f, .size = 0.05f, .life = 2});
    EXPECT_EQ(sparks.Alive(), 300);
    float lowest = 1;
    for (int i = 0; i < 64; ++i) {
        play.Frame();
        lowest = std::min(lowest, sparks.WorldBounds().min.y);
    }
    EXPECT_GT(lowest, -0.11f); // its own size is counted in
    EXPECT_GT(sparks.Alive(), 100);
    play.Seconds(1);
    EXPECT_EQ(sparks.Alive(), 0);
}
