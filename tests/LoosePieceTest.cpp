#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/CellCollider.h"
#include "engine/physics/CubeBody.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/Queries.h"
#include "engine/physics/SphereCollider.h"
#include "tests/Cells.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;

namespace {

constexpr float Cell = 0.25f;

/// Rock from which pieces are cut, as a shot or a collapse does.
struct Quarry {
    Int3 size;
    std::vector<bool> rock;
    std::vector<LooseBody*> pieces;
    CellCollider* ground = nullptr;

    explicit Quarry(Int3 cells) : size(cells), rock(static_cast<size_t>(cells.x) * cells.y * cells.z) {}

    std::vector<bool>::reference At(Int3 c)
    {
        return rock[c.x + static_cast<size_t>(size.x) * (c.y + static_cast<size_t>(size.y) * c.z)];
    }
    template <class Solid> void Fill(Int3 min, Int3 max, Solid&& solid)
    {
        EachCell(max - min, [&](Int3 c) { At(c + min) = solid(c + min); });
    }
    /// Cuts out the cells for which `takes` answers true, as a piece of its own.
    template <class Takes> LooseBody& Cut(Int3 min, Int3 max, Takes&& takes)
    {
        std::vector<Int3> taken;
        SceneObject& object = SceneObject::Create("Piece");
        object.Pose().SetPosition(Vec3{min} * Cell);
        MakeCells(object, max - min, Cell, [&](Int3 c) {
            const bool solid = glm::all(glm::lessThan(c, max - min)) && At(c + min) && takes(c + min);
            if (solid)
                taken.push_back(c + min);
            return solid;
        });
        for (const Int3 c : taken)
            At(c) = false;
        LooseBody& body = object.Add<LooseBody>();
        body.mass = 0.06f * taken.size();
        body.damping = 0.05f;
        body.spinDamping = 0.15f;
        pieces.push_back(&body);
        return body;
    }
    void Open()
    {
        ground = &MakeCells(SceneObject::Create("Ground"), size, Cell,
                            [&](Int3 c) { return glm::all(glm::lessThan(c, size)) && At(c); });
    }
};

float Energy(const LooseBody& body) { return 0.5f * glm::dot(body.Velocity(), body.Velocity()) + 9.81f * body.CentreOfMass().y; }

int CellsInside(const LooseBody& piece, const CellCollider& ground)
{
    int inside = 0;
    const SolidityGrid& own = piece.Object().Get<CellCollider>()->Grid();
    EachCell(own.Cells(), [&](Int3 c) {
        inside += own.IsSolid(c) &&
                  ground.Grid().IsSolid(Int3{glm::floor(piece.Object().Pose().PointToWorld((Vec3{c} + 0.5f) * Cell) / Cell)});
    });
    return inside;
}

/// Towers cut through in the middle: the upper part stands on a jagged stump.
void CutTowers(Quarry& quarry, Random& random)
{
    quarry.Fill(Int3{0}, {256, 4, 256}, [](Int3) { return true; });
    for (int i = 0; i < 30; ++i) {
        const Int3 foot{24 + i % 6 * 40, 4, 24 + i / 6 * 44};
        const int wide = 2 + i % 5, high = 14 + i * 7 % 30;
        const Int3 min = foot - Int3{wide, 0, wide}, max = foot + Int3{wide + 1, high, wide + 1};
        quarry.Fill(min, max, [](Int3) { return true; });
        const Vec2 slope{random.Range(-0.6f, 0.6f), random.Range(-0.6f, 0.6f)};
        quarry.Cut(min, max, [&](Int3 c) {
            return c.y > 4 + high * 0.35f + slope.x * (c.x - foot.x) + slope.y * (c.z - foot.z) + (c.x * 7 + c.z * 13) % 2;
        });
    }
}

/// Lumps of a wall's face, each still in its hole, with nothing below.
void CutOutOfAWall(Quarry& quarry, Random&)
{
    quarry.Fill(Int3{0}, {256, 4, 256}, [](Int3) { return true; });
    quarry.Fill({100, 4, 20}, {112, 60, 236}, [](Int3) { return true; });
    for (int i = 0; i < 30; ++i) {
        const Int3 centre{112, 18 + i / 15 * 24, 28 + i % 15 * 14};
        const int wide = 4 + i % 4;
        quarry.Fill({106, centre.y - wide - 5, centre.z - wide}, {112, centre.y - wide / 2, centre.z + wide + 1},
                    [](Int3) { return false; });
        quarry.Cut(centre - Int3{12, 10, 10}, centre + Int3{0, 11, 11},
                   [&](Int3 c) { return glm::length(Vec3{c - centre}) < wide + ((c.x * 5 + c.y * 3 + c.z * 7) % 3 - 1) * 0.7f; });
    }
}

/// Lumps and plates thrown down, spinning, on rough ground and on a roof one cell thick.
void ThrowOnRoughGround(Quarry& quarry, Random& random)
{
    quarry.Fill(Int3{0}, {256, 40, 256}, [](Int3 c) {
        const int top = 12 + static_cast<int>(2 * std::sin(c.x * 0.2f) + 2 * std::cos(c.z * 0.17f));
        return (c.x < 128 ? c.y == 14 : c.y < top) || std::min(c.x, c.z) < 2 || std::max(c.x, c.z) > 253;
    });
    for (int i = 0; i < 30; ++i) {
        const Int3 centre{24 + i % 6 * 40, 60, 24 + i / 6 * 44};
        const Vec3 axes{2 + i % 6, 1.5f + i / 2 % 8, 1 + i * 5 % 7};
        quarry.Fill(centre - 9, centre + 10, [&](Int3 c) {
            const Vec3 p = Vec3{c - centre} / axes;
            return glm::dot(p, p) < 1.2f;
        });
        LooseBody& body = quarry.Cut(centre - 9, centre + 10, [](Int3) { return true; });
        body.SetVelocity({random.Range(-4.0f, 4.0f), random.Range(-25.0f, 0.0f), random.Range(-4.0f, 4.0f)});
        body.SetSpin({random.Range(-5.0f, 5.0f), random.Range(-5.0f, 5.0f), random.Range(-5.0f, 5.0f)});
    }
}

} // namespace

TEST(LoosePiece, ComesToRestOutsideTheRockAndNeverExplodes)
{
    const struct {
        void (*build)(Quarry&, Random&);
        float seconds;
    } scenes[] = {{CutTowers, 6}, {CutOutOfAWall, 6}, {ThrowOnRoughGround, 18}};
    for (const auto& scene : scenes) {
        Play play;
        Random random(7);
        Quarry quarry({256, 96, 256});
        scene.build(quarry, random);
        quarry.Open();
        std::vector<float> before;
        for (const LooseBody* piece : quarry.pieces)
            before.push_back(Energy(*piece));

        for (int step = 0; step < scene.seconds * 64; ++step) {
            play.Frame();
            for (size_t i = 0; i < quarry.pieces.size(); ++i)
                ASSERT_LT(Energy(*quarry.pieces[i]), before[i] + 0.2f) << "piece " << i << " gained speed in step " << step;
        }
        for (const LooseBody* piece : quarry.pieces) {
            EXPECT_TRUE(piece->IsAsleep());
            EXPECT_EQ(CellsInside(*piece, *quarry.ground), 0);
            EXPECT_GT(piece->CentreOfMass().y, 0);
        }
    }
}

TEST(LoosePiece, FallsTheSameWhicheverLevelWasThereBefore)
{
    const auto fall = [] {
        Play play;
        Random random(7);
        Quarry quarry({256, 96, 256});
        ThrowOnRoughGround(quarry, random);
        quarry.Open();
        std::vector<MovingBody*> bodies(quarry.pieces.begin(), quarry.pieces.end());
        for (int i = 0; i < 200; ++i) {
            SceneObject& cube = SceneObject::Create("Cube");
            cube.Pose().SetPosition({random.Range(4.0f, 60.0f), random.Range(8.0f, 20.0f), random.Range(4.0f, 60.0f)});
            bodies.push_back(&cube.Add<CubeBody>());
        }
        play.Seconds(4);
        std::vector<Vec3> places;
        for (const MovingBody* body : bodies)
            places.push_back(body->Position());
        return places;
    };
    const std::vector<Vec3> first = fall();
    EXPECT_EQ(fall(), first); // to the last bit
}

TEST(LoosePiece, NeverPassesAWallOneCellThick)
{
    Play play;
    Quarry quarry({96, 96, 96});
    quarry.Fill({30, 30, 30}, {36, 33, 34}, [](Int3) { return true; });
    LooseBody& piece = quarry.Cut({30, 30, 30}, {36, 33, 34}, [](Int3) { return true; });
    piece.gravity = false;
    quarry.Fill({0, 0, 48}, {96, 96, 49}, [](Int3) { return true; });
    quarry.Open();
    Random random(4);
    for (int i = 0; i < 300; ++i) {
        piece.ResetPose({random.Range(8.0f, 14.0f), random.Range(8.0f, 14.0f), 8}, random.Rotation());
        piece.SetVelocity({random.Range(-5.0f, 5.0f), random.Range(-5.0f, 5.0f), random.Range(10.0f, 36.0f)});
        piece.SetSpin(random.InUnitSphere() * 10.0f);
        play.Frames(32);
        ASSERT_LT(piece.CentreOfMass().z, 12) << i;
    }
}

TEST(LoosePiece, FollowsWhatIsCarved)
{
    Play play;
    Quarry quarry({64, 32, 64});
    quarry.Fill(Int3{0}, {64, 12, 64}, [](Int3) { return true; });
    quarry.Fill({20, 12, 20}, {28, 16, 28}, [](Int3) { return true; });
    LooseBody& piece = quarry.Cut({20, 12, 20}, {28, 16, 28}, [](Int3) { return true; });
    quarry.Open();
    play.Seconds(4);
    ASSERT_TRUE(piece.IsAsleep());
    EXPECT_NEAR(piece.Position().y, 12 * Cell, 0.02f);

    FillCells(*quarry.ground, [](Int3 c) { return c.y < 4; }); // the ground below is gone
    play.Seconds(4);
    EXPECT_NEAR(piece.Position().y, 4 * Cell, 0.02f);

    const float mass = piece.mass, centre = piece.CentreOfMass().x;
    FillCells(*piece.Object().Get<CellCollider>(), [](Int3 c) { return c.x < 4 && c.y < 4 && c.z < 8; });
    EXPECT_NEAR(piece.CentreOfMass().x, centre - 2 * Cell, 0.02f);
    play.Frame();
    EXPECT_NEAR(piece.mass, mass / 2, 0.01f);
}

TEST(LoosePiece, CarriesCellsOfTwoSizesAndABoxAsOneBody)
{
    Play play;
    MakeCells(SceneObject::Create("Ground"), {64, 4, 64}, Cell, [](Int3 c) { return c.y < 4; });
    SceneObject& root = SceneObject::Create("Container");
    root.Pose().SetPosition({8, 3, 8});
    MakeCells(SceneObject::Create("Hull", root), {4, 2, 4}, 0.5f, [](Int3 c) { return c.x < 4 && c.y < 2 && c.z < 4; });
    SceneObject& antenna = SceneObject::Create("Antenna", root);
    antenna.Pose().SetLocalPosition({0, 1, 0});
    MakeCells(antenna, {2, 8, 2}, 0.125f, [](Int3 c) { return c.x < 2 && c.y < 8 && c.z < 2; });
    SceneObject& foot = SceneObject::Create("Foot", root);
    foot.Add<BoxCollider>().Set({1, -0.25f, 1}, {2, 0.5f, 2});
    play.Seconds(0.2f); // it stood fixed before it was loosened
    LooseBody& body = root.Add<LooseBody>();
    body.mass = 80;
    play.Seconds(5);
    EXPECT_TRUE(body.IsAsleep());
    EXPECT_NEAR(body.Position().y, 1 + 0.5f, 0.02f); // on its foot
    EXPECT_GT(root.Pose().Up().y, 0.999f);
    EXPECT_TRUE(Physics::Overlaps(antenna.Pose().PointToWorld({0.1f, 0.5f, 0.1f}), 0.05f));

    body.SetKinematic(true);
    body.Push({0, 1000, 0}, body.CentreOfMass());
    play.Seconds(0.5f);
    EXPECT_NEAR(body.Position().y, 1.5f, 0.02f);
    body.SetKinematic(false);
    EXPECT_EQ(body.Velocity(), Zero);
    body.Blow(body.Position() - Vec3{-1, 1.5f, -1}, 5, 10, 0.35f); // a metre below its foot
    EXPECT_NEAR(body.Velocity().y, 8, 0.01f);
    play.Frames(10);
    EXPECT_GT(body.Position().y, 2);
}

TEST(LoosePiece, FallsBeforeItsCellsAreThere)
{
    Play play;
    SceneObject& object = SceneObject::Create("Piece");
    object.Add<CellCollider>();
    object.Add<LooseBody>();
    play.Seconds(0.5f);
    EXPECT_LT(object.Pose().Position().y, -1);
}

TEST(LoosePiece, GetsAPartBackThatWasSwitchedOff)
{
    Play play;
    SceneObject& root = SceneObject::Create("Root");
    root.Add<BoxCollider>();
    BoxCollider& foot = SceneObject::Create("Foot", root).Add<BoxCollider>();
    foot.Set({0, -1, 0}, Vec3{1});
    const LooseBody& body = root.Add<LooseBody>();
    const auto centre = [&] { return body.CentreOfMass().y - body.Position().y; };
    EXPECT_NEAR(centre(), -0.5f, 1e-4f);
    foot.SetEnabled(false);
    EXPECT_NEAR(centre(), 0, 1e-4f);
    foot.SetEnabled(true);
    EXPECT_NEAR(centre(), -0.5f, 1e-4f);
}

TEST(LoosePiece, WakesWhenItIsPutElsewhereByHand)
{
    Play play;
    MakeCells(SceneObject::Create("Ground"), {64, 4, 64}, Cell, [](Int3 c) { return c.y < 4; });
    SceneObject &brick = SceneObject::Create("Brick"), &crumb = SceneObject::Create("Crumb");
    brick.Add<BoxCollider>();
    const MovingBody* bodies[] = {&brick.Add<LooseBody>(), &crumb.Add<CubeBody>()};
    brick.Pose().SetPosition({4, 1.6f, 4});
    crumb.Pose().SetPosition({8, 1.3f, 8});
    play.Seconds(3);
    for (const MovingBody* body : bodies) {
        ASSERT_TRUE(body->IsAsleep());
        const Vec3 above = body->Position() + Up * 3.0f;
        body->Pose().SetPosition(above);
        play.Seconds(0.5f);
        EXPECT_LT(body->Position().y, above.y - 0.5f);
    }
}

TEST(LoosePiece, RidesOnAKinematicBodyAndSoDoesATurret)
{
    Play play(false, 1.0f / 100); // frames and steps apart
    SceneObject& lift = SceneObject::Create("Lift");
    lift.Add<BoxCollider>().Set(Zero, {4, 0.5f, 4});
    SceneObject& turret = SceneObject::Create("Turret", lift);
    turret.Pose().SetLocalPosition({1.5f, 0.5f, 1.5f});
    turret.Add<SphereCollider>().Set(Zero, 0.25f);
    turret.Add<LooseBody>().SetKinematic(true); // created before its parent
    lift.Add<LooseBody>().SetKinematic(true);

    struct Motor : Component {
        void FixedUpdate() override { Pose().Translate({0, 2 * Time::Delta(), 0}); }
    };
    SceneObject& crate = SceneObject::Create("Crate");
    crate.Pose().SetPosition({-1, 0.76f, -1});
    crate.Add<BoxCollider>().Set(Zero, Vec3{1});
    LooseBody& load = crate.Add<LooseBody>();
    play.Seconds(4);
    ASSERT_TRUE(load.IsAsleep());

    lift.Add<Motor>();
    play.Seconds(5);
    const float height = lift.Get<LooseBody>()->Position().y;
    EXPECT_NEAR(height, 10, 0.1f);
    EXPECT_NEAR(load.Position().y, height + 0.75f, 0.03f);
    EXPECT_NEAR(load.Velocity().y, 2, 0.05f);
    EXPECT_LT(glm::distance(turret.Pose().LocalPosition(), {1.5f, 0.5f, 1.5f}), 1e-4f);
    EXPECT_TRUE(Physics::Overlaps({1.5f, height + 0.5f, 1.5f}, 0.1f));
}
