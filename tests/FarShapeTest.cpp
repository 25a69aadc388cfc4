#include "engine/render/FarShape.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/render/Camera.h"
#include "engine/render/CellRenderer.h"
#include "engine/render/RenderWorld.h"
#include "engine/window/Window.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Voxels;

namespace {

constexpr float CellSize = 0.125f;

/// A body of 14³ cells in a grid of 16³, so that it is one chunk.
VoxelWorld& Body(const std::function<void(VoxelWorld&)>& change, bool outsideSolid = false)
{
    auto& world = SceneObject::Create("Body").Add<VoxelWorld>();
    world.Init(Int3{16}, Connectivity::None, outsideSolid, false, CellSize);
    world.GreedyMeshing = world.AmbientOcclusion = true;
    for (int z = 1; z < 15; ++z)
        for (int y = 1; y < 15; ++y)
            for (int x = 1; x < 15; ++x)
                world.SetRaw(x, y, z, VoxelType::HullWhite);
    change(world);
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    return world;
}

void Box(VoxelWorld& world, Int3 min, Int3 end, VoxelType type)
{
    for (int z = min.z; z < end.z; ++z)
        for (int y = min.y; y < end.y; ++y)
            for (int x = min.x; x < end.x; ++x)
                world.SetRaw(x, y, z, type);
}

uint32_t Quads(const CellChunk& chunk, CellChunk::Kind kind)
{
    return (chunk.starts[kind].back() - chunk.starts[kind].front()) / 4;
}

/// The difference between two pictures, averaged over all pixels, in steps of one colour channel.
int64_t Brightness(const Picture& picture)
{
    int64_t sum = 0;
    for (size_t i = 0; i < picture.pixels.size(); i += 4)
        sum += picture.pixels[i] + picture.pixels[i + 1] + picture.pixels[i + 2];
    return sum;
}

Camera& Eye(float distance)
{
    auto& camera = SceneObject::Create("Eye").Add<Camera>();
    camera.main = true;
    camera.background = Color{0, 0, 0, 1};
    camera.Pose().SetPosition({1, 1, 1 - distance});
    return camera;
}

} // namespace

TEST(FarShape, FillsGapsButNotInFrontOfLights)
{
    using enum VoxelType;
    const struct {
        const char* name;
        std::function<void(VoxelWorld&)> change;
        uint32_t plain, lights; ///< faces; none: a simpler shape would save too little
        bool hot = false;       ///< a cell on top
    } cases[] = {
        {"a cube", [](VoxelWorld&) {}, 0, 0},
        {"a groove",
         [](VoxelWorld& w) {
             Box(w, {1, 12, 6}, {15, 15, 8}, Air);
         },
         6, 0},
        {"a wide one",
         [](VoxelWorld& w) {
             Box(w, {1, 12, 6}, {15, 15, 9}, Air);
         },
         0, 0},
        {"a lamp in one of four grooves",
         [](VoxelWorld& w) {
             for (const int z : {2, 5, 8, 11})
                 Box(w, {1, 13, z}, {15, 15, z + 2}, Air);
             Box(w, {7, 12, 8}, {8, 13, 10}, LightPanel); // its light opens a wedge above itself
         },
         20, 1},
        {"a hot cell beside grooves",
         [](VoxelWorld& w) {
             for (const int z : {3, 11})
                 Box(w, {1, 12, z}, {15, 15, z + 2}, Air);
         },
         9, 0, true},
    };
    Play play;
    for (const auto& c : cases) {
        VoxelWorld& body = Body(c.change);
        if (c.hot) {
            const Int3 cell{8, 14, 8};
            body.Glow({&cell, 1}, 1);
            body.RebuildDirtyNow();
        }
        const auto far = FarShape(*body.Picture()->Chunk({0, 0, 0})).Make();
        ASSERT_EQ(far != nullptr, c.plain > 0) << c.name;
        if (far) {
            EXPECT_EQ(Quads(*far, CellChunk::Plain), c.plain) << c.name;
            EXPECT_EQ(Quads(*far, CellChunk::Special), c.lights) << c.name;
        }
    }
}

TEST(FarShape, ARoomInRockStaysAsItIs)
{
    Play play;
    const VoxelWorld& room = Body(
        [](VoxelWorld& w) {
            Box(w, {0, 0, 0}, {16, 16, 16}, VoxelType::Concrete);
            Box(w, {4, 4, 4}, {12, 12, 12}, VoxelType::Air);
        },
        true);
    EXPECT_FALSE(FarShape(*room.Picture()->Chunk({0, 0, 0})).Make());
}

TEST(FarShape, BodiesTakeItWhenTheirCellsAreSmallAndKeepTheirLight)
{
    Play play(true);
    Scenes::Around().sky = Scenes::Around().horizon = Scenes::Around().ground = Color{0.5f};
    VoxelWorld& body = Body([](VoxelWorld& w) {
        for (int i = 2; i < 14; i += 3)
            Box(w, {i, 1, 1}, {i + 1, 15, 3}, VoxelType::Air);
        Box(w, {5, 4, 3}, {6, 9, 4}, VoxelType::LightPanel);
    });
    Camera& eye = Eye(5);
    const auto show = [&](float pixels) {
        const float height = static_cast<float>(Window::Height()) * eye.Projection()[1][1] / 2;
        eye.Pose().SetPosition({1, 1, 1 - CellSize * height / pixels});
        play.Frames(2);
        return RenderWorld::The().LastStatistics().vertices;
    };
    const int fine = show(1.3f);
    const int64_t light = Brightness(RenderWorld::The().Capture());
    const int far = show(1.1f);
    EXPECT_LT(far * 4, fine * 3);
    EXPECT_EQ(show(1.3f), far) << "it doesn't change to and fro";
    EXPECT_NEAR(Brightness(RenderWorld::The().Capture()), light, light / 20);
    EXPECT_EQ(show(1.5f), fine);

    show(1);
    const int64_t whole = Brightness(RenderWorld::The().Capture());
    Box(body, {0, 8, 0}, {16, 16, 16}, VoxelType::Air);
    body.MarkAllDirty();
    play.Frame();
    EXPECT_LT(Brightness(RenderWorld::The().Capture()), whole * 2 / 3) << "what is gone is gone in the same frame";
}

TEST(FarShape, ManyBodiesAppearAtOnceWhileOthersGo)
{
    Play play(true);
    Scenes::Around().sky = Scenes::Around().horizon = Scenes::Around().ground = Color{0.5f};
    Eye(60).Pose().SetPosition({0, 0, -60});
    Random dice(5);
    std::vector<Ref<VoxelWorld>> bodies;
    for (int i = 0; i < 120; ++i) {
        VoxelWorld& body = Body([&](VoxelWorld& w) {
            for (int j = 0; j < 300; ++j)
                w.SetRaw(Int3{dice.Range(1, 15), dice.Range(1, 15), dice.Range(1, 15)}, VoxelType::Air);
        });
        body.Object().Pose().SetPosition({i % 12 * 3 - 18, i / 12 * 3 - 15, 0});
        bodies.push_back(body);
    }
    play.Frame();
    const int64_t first = Brightness(RenderWorld::The().Capture());
    const int fine = RenderWorld::The().LastStatistics().vertices;
    for (int i = 0; i < 60; ++i)
        bodies[2 * i]->Object().Destroy();
    play.Frames(20);
    EXPECT_NEAR(Brightness(RenderWorld::The().Capture()) * 2, first, first / 10);
    EXPECT_LT(RenderWorld::The().LastStatistics().vertices * 3, fine);
}
