#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/common/Eye.h"
#include "game/common/Focus.h"
#include "game/common/KorvaneLayers.h"
#include "game/controls/Pad.h"
#include "game/flight/ShipFlightController.h"
#include "game/levels/Craft.h"
#include "game/pilot/PlayerVitals.h"
#include "game/weapons/GuidedMissileView.h"
#include "game/weapons/MissileProjectile.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Weapons;

namespace {

/// A pilot who has just launched a guided missile along +z.
class GuidedMissile : public testing::Test {
protected:
    static constexpr int CockpitSees = ~KorvaneLayers::FlareBit;

    Play play;
    Flight::ShipFlightController& ship = *Levels::PlaceCraft(Zero, NoTurn, false).Get<Flight::ShipFlightController>();
    Gameplay::PlayerVitals& pilot = *ship.Object().Get<Gameplay::PlayerVitals>();
    Camera& cockpit = *ship.cockpit->Get<Camera>();
    MissileProjectile& missile =
        MissileProjectile::Create(SceneObject::Create("Shots"), {.turnRate = 260, .launchSpeed = 24, .maxSpeed = 30, .life = 8},
                                  KorvaneLayers::PlayerWeaponMask);

    GuidedMissile()
    {
        cockpit.mask = CockpitSees;
        Input::LockCursor(true);
        play.Frame();
        Launch();
    }
    void Launch()
    {
        missile.Fire(nullptr, {0, 0, 1}, Forward, Zero);
        GuidedMissileView::Begin(missile, cockpit);
    }
    void Click()
    {
        Input::Press(MouseButton::Left, true);
        play.Frame();
        Input::Press(MouseButton::Left, false);
        play.Frame();
    }
    void ExpectCockpit()
    {
        EXPECT_FALSE(GuidedMissileView::Flying());
        EXPECT_EQ(cockpit.mask, CockpitSees);
        EXPECT_EQ(Korvane::Eye::Now(), &cockpit);
        EXPECT_EQ(GuidedMissileView::TimeLeft(), 0);
    }
};

} // namespace

TEST_F(GuidedMissile, ShowsItsNoseAndFollowsTheMouse)
{
    EXPECT_EQ(cockpit.mask, 0);
    EXPECT_FALSE(ship.controlsEnabled);
    play.Seconds(0.5f);
    const Camera& view = *Korvane::Eye::Now();
    EXPECT_EQ(view.mask, CockpitSees);
    EXPECT_NEAR(glm::distance(view.Pose().Position(), missile.Pose().Position()), 0.15f, 1e-3f);
    EXPECT_NEAR(GuidedMissileView::TimeLeft(), 1 - 0.5f / 8, 0.01f);

    for (int i = 0; i < 64; ++i) { // 0.12° a count: asks for 307° in that second and gets 220°
        Input::MoveMouse({40, 0});
        play.Frame();
    }
    EXPECT_NEAR(Angle(view.Pose().Forward(), Forward), 360 - 220, 1);
    EXPECT_LT(Angle(missile.Direction(), view.Pose().Forward()), 220 / 64.0f + 0.1f) << "a frame behind at most";
    Input::MoveMouse({0, 20});
    play.Frame();
    EXPECT_GT(view.Pose().Forward().y, 0.02f) << "mouse away from the hand raises the nose";
    const float before = view.Pose().Forward().y;
    Controls::Pad::TouchLookDegrees = {0, 3}; // a thumb can turn it as well
    play.Frame();
    Controls::Pad::TouchLookDegrees = Vec2{0};
    EXPECT_GT(view.Pose().Forward().y, before + 0.04f);
    EXPECT_EQ(ship.Orientation(), NoTurn);
}

TEST_F(GuidedMissile, ATriggerSetsItOffButNotTheOneThatLaunchedIt)
{
    play.Frames(5);
    Click();
    EXPECT_TRUE(missile.Active());
    play.Seconds(0.2f);
    Click();
    EXPECT_FALSE(missile.Active());
    ExpectCockpit();
    EXPECT_TRUE(ship.controlsEnabled);
}

TEST_F(GuidedMissile, AMenuKeepsItsClicksToItself)
{
    play.Seconds(0.3f);
    Korvane::Focus::Take(Korvane::Focus::MatchMenu, true);
    Input::MoveMouse({100, 0});
    Click();
    Korvane::Focus::Take(Korvane::Focus::MatchMenu, false);
    EXPECT_TRUE(GuidedMissileView::Flying());
    EXPECT_EQ(missile.Direction(), Forward);
}

TEST_F(GuidedMissile, TheViewEndsWithTheMissileOrAnotherOne)
{
    missile.Cancel();
    play.Frames(2);
    ExpectCockpit();
    Launch();
    Launch();
    play.Frames(2);
    EXPECT_EQ(FindAll<GuidedMissileView>().size(), 1u);
    EXPECT_EQ(Korvane::Eye::Now()->mask, CockpitSees);
}

TEST_F(GuidedMissile, OnlyAHitOnTheHullEndsTheView)
{
    pilot.TakeDamage(pilot.Shield / 2, Forward);
    EXPECT_TRUE(GuidedMissileView::Flying());
    pilot.TakeDamage(pilot.Shield + 1, Forward);
    ExpectCockpit();
    EXPECT_TRUE(ship.controlsEnabled);
    const Vec3 heading = missile.Direction();
    play.Seconds(0.5f);
    EXPECT_TRUE(missile.Active());
    EXPECT_EQ(missile.Direction(), heading);
}

TEST_F(GuidedMissile, ADeadPilotGetsNoControlsBack)
{
    pilot.TakeDamage(1000, Forward);
    ExpectCockpit();
    EXPECT_FALSE(ship.controlsEnabled);
}

TEST_F(GuidedMissile, BelievesNoBrokenCorrectionOfAPeer)
{
    constexpr float None = std::numeric_limits<float>::quiet_NaN(), Beyond = 1e30f;
    const Vec3 at = missile.Pose().Position(), way = missile.Direction();
    const Vec3 broken[][2] = {{{None, 0, 0}, Forward}, {{Beyond, 0, 0}, Forward}, {Zero, {0, None, 0}}, {Zero, Zero}};
    for (const auto& [position, direction] : broken)
        missile.Correct(position, direction);
    EXPECT_EQ(missile.Pose().Position(), at);
    EXPECT_EQ(missile.Direction(), way);

    missile.DetonateAt({None, None, None}, Up, Forward); // the partner's missile is gone there, so it ends at its place here
    EXPECT_FALSE(missile.Active());
    EXPECT_EQ(missile.Pose().Position(), at);
}
