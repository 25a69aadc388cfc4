/*
 * Builds a small city of box colliders, draws four plates at x = 0 and checks what MountDetails
 * makes of them. A plate wholly on a wall moves to the wall's real surface, while the others lose
 * their triangles but keep their place in the list, so results can be read by the order of
 * drawing.
 */
#include "game/city/MountedDetails.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/BoxCollider.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using Monuments::FloatingCityBlueprint;

namespace {

/// A plate that was drawn on a wall at x = 0 and stands out toward +x.
void AddPlate(FloatingCityBlueprint& city, Vec2 at)
{
    constexpr float Half = 1, Thick = 0.2f;
    // Taken before anything is appended, these are where the plate's own data starts: corner 4 and
    // index 6 for the second plate. The indices themselves count from the plate's first corner.
    const int corners = static_cast<int>(city.vertices.size()), first = static_cast<int>(city.indices.size());
    for (const Vec2 corner : {Vec2{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
        city.vertices.push_back({{Thick, at.x + Half * corner.x, at.y + Half * corner.y}, Right, {}, {}});
    for (const uint16_t corner : {0, 1, 2, 0, 2, 3})
        city.indices.push_back(corner);
    city.tier2Islands.push_back({0, 0, {Thick / 2, at.x, at.y}, 1.4f, corners, 4, first, 2});
}

} // namespace

TEST(MountedDetails, SitOnWallsAndNowhereElse)
{
    const Play play;
    SceneObject& city = SceneObject::Create("City");
    constexpr float Surface = -0.3f; // the cells' surface lies deeper
    const auto addBlock = [&](Vec3 min, Vec3 max) { city.Add<BoxCollider>().Set((min + max) * 0.5f, max - min); };
    // MountDetails is given only the drawing, so the blocks must stand before it is called.
    addBlock({-5, -10, 0}, {Surface, 10, 20});
    addBlock({-5, -10, -20}, {Surface, 10, -6}); // between them an opening
    addBlock({-5, 4, 10}, {3, 10, 20});          // a block that stands before the wall

    FloatingCityBlueprint drawn;
    // Each pair is y and z, and a plate reaches 1 m to each side. The third spans z from -1.5 to
    // 0.5 and so hangs over the opening's edge at 0; the fourth lies behind the front of the
    // protruding block.
    for (const Vec2 at : {Vec2{0, 5}, {0, -3}, {0, -0.5f}, {7, 15}})
        AddPlate(drawn, at);
    const FloatingCityBlueprint built = Monuments::MountDetails(drawn);
    const auto& [onWall, inOpening, halfOver, hidden] =
        std::tie(built.tier2Islands[0], built.tier2Islands[1], built.tier2Islands[2], built.tier2Islands[3]);
    EXPECT_EQ(onWall.triCount, 2);
    // The plate's centre was drawn at x = 0.1 and its face at 0.2; both keep that distance from
    // the new surface, giving -0.2 and -0.1.
    EXPECT_NEAR(onWall.center.x, Surface + 0.1f, 1e-3f);
    EXPECT_NEAR(built.vertices[0].position.x, Surface + 0.2f, 1e-3f);
    EXPECT_EQ(inOpening.triCount, 0);
    EXPECT_EQ(halfOver.triCount, 0);
    EXPECT_EQ(hidden.triCount, 0);
}
