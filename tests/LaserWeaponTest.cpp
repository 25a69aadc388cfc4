#include "game/weapons/LaserWeapon.h"
#include "engine/core/Time.h"
#include "engine/physics/SphereCollider.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "game/common/MatchInfo.h"
#include "game/levels/Craft.h"
#include "game/pilot/PilotTarget.h"
#include "game/pilot/PlayerVitals.h"
#include "game/weapons/BoltProjectile.h"
#include "game/weapons/GuidedMissileView.h"
#include "game/weapons/MatchHarm.h"
#include "game/weapons/MissileProjectile.h"
#include "game/weapons/Shot.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Weapons;
using Gameplay::VoxelDroneAI;
using Voxels::VoxelType;
using Voxels::VoxelWorld;
using Mode = LaserWeapon::Mode;

namespace {

/// The player's craft at the origin, looking along +z, with a pilot who presses keys.
struct Pilot {
    Play play;
    SceneObject& craft = Levels::PlaceCraft(Zero, NoTurn, false);
    LaserWeapon& weapon = *craft.GetInChildren<LaserWeapon>();

    explicit Pilot(float frameSeconds = 1.0f / 64) : play(false, frameSeconds) { play.Frame(); }

    void Tap(Key key)
    {
        play.Hold(key, Engine::Time::FixedStep);
        play.Frame();
    }
    template <class Shot> static int InFlight()
    {
        return static_cast<int>(std::ranges::count_if(FindAll<Shot>(), [](const Shot* shot) { return shot->Active(); }));
    }
};

int Depth(const VoxelWorld& wall)
{
    int deep = 0;
    while (deep < wall.Dims.z && !wall.SolidAt({20, 20, deep}))
        ++deep;
    return deep;
}

} // namespace

TEST(LaserWeapon, FiresAtOnePaceWhateverTheFrames)
{
    struct {
        int level;
        bool quad;
        GunType gun;
        int shots;
    } cases[] = {{1, false, GunType::Plasma, 18},
                 {4, false, GunType::Plasma, 27},
                 {2, true, GunType::Plasma, 23},
                 {1, false, GunType::Rail, 3}};
    for (const float frame : {1.0f / 64, 1.0f / 20})
        for (const auto& c : cases) {
            Pilot pilot(frame);
            Arsenal& owned = pilot.weapon.Arsenal();
            owned.PlasmaLevel = c.level;
            owned.Quad = c.quad;
            owned.Rail = true;
            owned.Gun = c.gun;
            pilot.play.Hold(Key::Space, 3);
            EXPECT_NEAR(pilot.weapon.ShotsFiredCount, c.shots, 1) << "level " << c.level << ", frames of " << frame << " s";
        }
}

TEST(LaserWeapon, BarrelsTakeTurnsAndMeetUnderTheCrosshair)
{
    Pilot pilot;
    VoxelWorld& wall = WallAt(30, 16);
    std::vector<float> sides;
    for (int shot = 0; shot < 3; ++shot) {
        pilot.play.Hold(Key::Space, 0.03f);
        for (const auto* bolt : FindAll<BoltProjectile>())
            if (bolt->Active())
                sides.push_back(bolt->Pose().Position().x);
        pilot.play.Seconds(0.6f);
    }
    ASSERT_EQ(sides.size(), 3u);
    EXPECT_GT(sides[0], 0.2f);
    EXPECT_LT(sides[1], -0.2f);
    EXPECT_GT(sides[2], 0.2f);
    EXPECT_GT(Depth(wall), 3);
    EXPECT_TRUE(wall.SolidAt({27, 20, 0})) << "both sides dug the same hole";
    EXPECT_TRUE(wall.SolidAt({12, 20, 0}));
}

TEST(LaserWeapon, KeysAndWheelStepThroughWhatOneOwns)
{
    using enum GunType;
    Pilot pilot;
    LaserWeapon& weapon = pilot.weapon;
    const auto holds = [&](Mode mode, GunType gun) { return weapon.mode == mode && weapon.Arsenal().Gun == gun; };
    const auto turn = [&](float notches) {
        Input::TurnWheel(notches);
        pilot.play.Frame();
    };
    pilot.Tap(Key::Digit2);
    EXPECT_TRUE(holds(Mode::CuttingBeam, Plasma));
    turn(1);
    EXPECT_TRUE(holds(Mode::PlasmaBlast, Plasma));
    turn(1);
    EXPECT_TRUE(holds(Mode::Missiles, Plasma)) << "round the end";

    weapon.Equip({UpgradeId::Rail});
    weapon.Arsenal().Gun = Plasma;
    pilot.Tap(Key::Digit1);
    EXPECT_TRUE(holds(Mode::PlasmaBlast, Plasma));
    pilot.Tap(Key::Digit1);
    EXPECT_TRUE(holds(Mode::PlasmaBlast, Rail));
    turn(-1);
    EXPECT_TRUE(holds(Mode::CuttingBeam, Rail));

    weapon.SetMissilesAndMode(-4, 9);
    EXPECT_EQ(weapon.Missiles, 0);
    EXPECT_EQ(weapon.mode, Mode::CuttingBeam) << "there is no mode 9";
}

TEST(LaserWeapon, MissilesRunOutAndComeBack)
{
    Pilot pilot;
    pilot.play.Hold(Key::C, 3);
    EXPECT_EQ(pilot.weapon.MissilesFiredCount, 3);
    EXPECT_EQ(pilot.weapon.Missiles, 0);
    pilot.play.Seconds(12.5f);
    EXPECT_EQ(pilot.weapon.Missiles, 1);
    pilot.weapon.AddMissiles(6);
    pilot.play.Seconds(13);
    EXPECT_EQ(pilot.weapon.Missiles, 7) << "none come back beyond the cap";
}

TEST(LaserWeapon, ATriggerThatSteeredAMissileMustBeLetGoFirst)
{
    Pilot pilot;
    pilot.weapon.Equip({UpgradeId::Guided, 2});
    pilot.weapon.Arsenal().Missile = MissileType::Guided;
    Input::Press(Key::C, true);
    pilot.play.Seconds(0.5f);
    ASSERT_TRUE(GuidedMissileView::Flying());
    GuidedMissileView::Abort();
    pilot.play.Seconds(2);
    EXPECT_EQ(pilot.weapon.MissilesFiredCount, 1);
    Input::Press(Key::C, false);
    pilot.play.Frames(2);
    pilot.Tap(Key::C);
    EXPECT_EQ(pilot.weapon.MissilesFiredCount, 2);
}

TEST(LaserWeapon, TheCutterDigsDeeperTheLongerItIsHeldAsFarAsItReaches)
{
    struct {
        bool upgraded;
        float distance, deepest;
    } cases[] = {{false, 14, 4.65f}, {true, 20, 8.8f}, {false, 25, 0}, {true, 25, 3.8f}};
    for (const auto& c : cases) {
        Pilot pilot;
        VoxelWorld& wall = WallAt(c.distance, 40);
        pilot.weapon.Arsenal().Cutter = c.upgraded;
        pilot.Tap(Key::Digit2);
        Input::Press(Key::Space, true);
        pilot.play.Frames(2);
        EXPECT_LE(Depth(wall) * wall.VoxelSize(), 2) << "the first bite";
        pilot.play.Seconds(1);
        EXPECT_NEAR(Depth(wall) * wall.VoxelSize(), c.deepest, 0.6f) << c.distance << " m away, upgraded " << c.upgraded;
    }
}

/// A pilot who digs has shots burst on the wall right before the craft all the time.
TEST(LaserWeapon, ItsLightsDoNotBleachAWallRightAhead)
{
    for (const Key weapon : {Key::Digit1, Key::Digit2}) {
        const auto brightest = [&](float distance) {
            Pilot pilot;
            WallAt(distance, 4, VoxelType::Bedrock);
            pilot.Tap(weapon);
            Input::Press(Key::Space, true);
            float most = 0;
            for (int frame = 0; frame < 32; ++frame) {
                pilot.play.Frame();
                for (const PointLight* light : FindAll<PointLight>())
                    most = std::max(most, light->IsEnabled() ? light->ShownIntensity() : 0);
            }
            return most;
        };
        EXPECT_LT(brightest(1), 0.2f * brightest(10)) << static_cast<int>(weapon);
    }
}

TEST(LaserWeapon, AHomingMissileLocksOnToTheNearestInView)
{
    const auto at = [](float degrees, float distance) { return AngleAxis(degrees, Up) * Forward * distance; };
    Pilot pilot;
    pilot.weapon.Equip({UpgradeId::Homing, 2});
    pilot.weapon.Arsenal().Missile = MissileType::Homing;
    VoxelDroneAI &aside = DroneAt(at(26, 50)), &far = DroneAt(at(24, 50));
    pilot.play.Frames(2);
    EXPECT_EQ(pilot.weapon.LockTarget(), &far);
    VoxelDroneAI &behind = DroneAt({0, 0, 80}), &ahead = DroneAt({0, 0, 30});
    pilot.play.Frames(2);
    EXPECT_EQ(pilot.weapon.LockTarget(), &ahead);
    WallAt(10, 2);
    pilot.play.Frames(2);
    EXPECT_NE(pilot.weapon.LockTarget(), &ahead);
    EXPECT_NE(pilot.weapon.LockTarget(), &behind);
    EXPECT_NE(pilot.weapon.LockTarget(), &aside);
    pilot.weapon.Arsenal().Missile = MissileType::Concussion;
    pilot.play.Frames(2);
    EXPECT_EQ(pilot.weapon.LockTarget(), nullptr);
}

TEST(LaserWeapon, AClusterMissileReleasesItsSeekersIntoTheOpen)
{
    Pilot pilot;
    WallAt(20, 16);
    pilot.weapon.Equip({UpgradeId::Cluster, 1});
    pilot.weapon.Arsenal().Missile = MissileType::Cluster;
    pilot.Tap(Key::C);
    int most = 0;
    for (int frame = 0; frame < 64; ++frame) {
        pilot.play.Frame();
        most = std::max(most, Pilot::InFlight<MissileProjectile>());
    }
    EXPECT_EQ(most, LaserWeapon::ClusterSeekers);
    EXPECT_EQ(pilot.weapon.Arsenal().Missile, MissileType::Concussion) << "that was the last one";
}

TEST(LaserWeapon, FiresNothingInAPauseAndNothingIsLeftAfterAReset)
{
    Pilot pilot;
    pilot.play.Hold(Key::Space, 0.3f);
    Engine::Time::SetScale(0);
    const int before = pilot.weapon.ShotsFiredCount;
    Input::Press(Key::Space, true);
    Input::Press(Key::C, true);
    pilot.play.Frames(200);
    EXPECT_EQ(pilot.weapon.ShotsFiredCount, before);
    EXPECT_EQ(pilot.weapon.MissilesFiredCount, 0);
    Engine::Time::SetScale(1);
    pilot.play.Frames(4);
    EXPECT_EQ(pilot.weapon.ShotsFiredCount, before + 1);
    EXPECT_EQ(pilot.weapon.MissilesFiredCount, 1);

    Input::Press(Key::Space, false);
    Input::Press(Key::C, false);
    pilot.play.Frame();
    pilot.weapon.ResetState();
    EXPECT_EQ(Pilot::InFlight<BoltProjectile>() + Pilot::InFlight<MissileProjectile>(), 0);
    EXPECT_EQ(pilot.weapon.Missiles, pilot.weapon.startMissiles);
}

TEST(LaserWeapon, NothingIsLeftOfAShotThatKillsItsPilot)
{
    using enum GunType;
    for (const auto& [mode, gun] : {std::pair{Mode::CuttingBeam, Plasma}, {Mode::PlasmaBlast, Arc}, {Mode::PlasmaBlast, Rail}}) {
        Pilot pilot;
        VoxelWorld& fuel = WallAt(8, 4);
        auto& vitals = *pilot.craft.Get<Gameplay::PlayerVitals>();
        VoxelWorld::Carving.Add(vitals, [&](auto&&...) { vitals.TakeDamage(9999, Zero); });
        pilot.weapon.mode = mode;
        pilot.weapon.Arsenal().Gun = gun;
        if (gun == Arc)
            fuel.Object().Add<VoxelDroneAI>().centerLocal = {5, 5, 0.5f};
        pilot.play.Frame();
        Input::Press(Key::C, true);
        pilot.play.Hold(Key::Space, 0.1f);
        ASSERT_TRUE(vitals.Dead());
        EXPECT_EQ(pilot.weapon.MissilesFiredCount, 0);
        pilot.play.Seconds(1);
        for (const auto* line : FindObject("Laser FX")->AllInChildren<LineRenderer>())
            EXPECT_FALSE(line->IsActive()) << line->Object().Name();
        for (const char* lamp : {"Muzzle Light", "Beam Impact Light", "Arc Light"})
            EXPECT_FALSE(FindObject(lamp)->Get<PointLight>()->IsActive()) << lamp;
    }
}

namespace {

/// The craft of another pilot in a match, as this game shows it.
struct OtherCraft : Gameplay::PilotTarget {
    std::vector<std::pair<Gameplay::HitKind, float>> hits;
    void TakeHit(Gameplay::HitKind kind, float harm, Vec3) override { hits.emplace_back(kind, harm); }
};

} // namespace

TEST(LaserWeapon, AMatchHearsOfEveryShotAndItsTarget)
{
    using Gameplay::HitKind;
    Pilot pilot;
    MatchInfo::Current().active = true;
    auto& other = SceneObject::Create("Other Pilot").Add<OtherCraft>();
    other.Object().SetLayer(KorvaneLayers::Enemy);
    other.Pose().SetPosition({0, 0, 12});
    other.Object().Add<SphereCollider>().Set(Zero, 0.75f);

    std::map<size_t, int> heard; // by its place among the kinds of `Shot`
    uint16_t launched = 0, burst = 0;
    Fired.Add(pilot.weapon, [&](const Shot& shot) {
        ++heard[shot.index()];
        if (const auto* missile = std::get_if<MissileShot>(&shot))
            launched = missile->number;
        if (const auto* end = std::get_if<MissileBurst>(&shot)) {
            burst = end->number;
            EXPECT_EQ(end->struck, &other);
        }
    });
    pilot.weapon.Arsenal().GrantAll();
    for (const GunType gun : {GunType::Plasma, GunType::Rail, GunType::Arc}) {
        pilot.weapon.Arsenal().Gun = gun;
        pilot.play.Hold(Key::Space, 0.05f);
        pilot.play.Seconds(0.3f);
    }
    pilot.weapon.mode = Mode::CuttingBeam;
    pilot.play.Hold(Key::Space, 0.05f);
    pilot.weapon.Arsenal().Missile = MissileType::Concussion;
    pilot.play.Hold(Key::C, 0.05f);
    pilot.play.Seconds(1);
    MatchInfo::Current() = {};

    for (const size_t kind : {0, 1, 2, 4, 5, 6})
        EXPECT_GT(heard[kind], 0) << kind;
    EXPECT_GT(launched, 0);
    EXPECT_EQ(launched, burst);
    ASSERT_GE(other.hits.size(), 2u);
    EXPECT_EQ(other.hits.front().first, HitKind::Bolt);
    EXPECT_EQ(other.hits.back(), std::pair(HitKind::Missile, MatchHarm::Of(HitKind::Missile)));
}

TEST(LaserWeapon, BrokenShotsOfOtherPilotsDoNoHarm)
{
    Pilot pilot;
    VoxelWorld& wall = WallAt(10, 16);
    const int whole = wall.SolidCount;
    pilot.weapon.RemoteBolt({{NAN, 0, 0}, Forward, 1, false, 1}, nullptr);
    pilot.weapon.RemoteBolt({Zero, Forward, INFINITY, false, 1}, nullptr);
    EXPECT_EQ(pilot.weapon.RemoteMissile({1, 0, nullptr, Zero, {0, NAN, 0}, Zero}, nullptr), nullptr);
    EXPECT_EQ(Pilot::InFlight<BoltProjectile>(), 0);
    pilot.weapon.RemoteBolt({Zero, Forward, 1e6f, false, 99}, nullptr);
    pilot.play.Seconds(0.5f);
    EXPECT_NEAR(whole - wall.SolidCount, 408, 20) << "as much as the best plasma digs";
    EXPECT_TRUE(pilot.play.Complaints().empty());
}
