#include "engine/core/Time.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/SweptBody.h"
#include "game/enemies/EnemyBolt.h"
#include "game/pilot/PlayerVitals.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Gameplay;
using State = VoxelDroneAI::State;
using Style = VoxelDroneAI::CombatStyle;

namespace {

/// A scout at the origin and a pilot 30 m before it, nothing between them.
class DroneFight : public testing::Test {
protected:
    static constexpr float Step = Time::FixedStep, FirstLook = 0.18f; ///< which comes at a random moment

    DroneFight()
    {
        craft.SetLayer(Korvane::KorvaneLayers::Player);
        craft.Add<SweptBody>().gravity = false;
        craft.Pose().SetPose({0, 0, 30}, LookRotation(Back));
        scout.Object().Add<LooseBody>().SetKinematic(true);
        scout.Pose().SetPose(Vec3{1, -1, 1}, LookRotation(Back)); // nose to the pilot
        scout.detectRange = 36, scout.loseRange = 85, scout.fireRange = 46;
        scout.burstInterval = 0.11f, scout.burstCooldown = {0.8f, 1.35f};
        scout.boltSpeed = 42, scout.damage = 5;
        EnemyBolt::Fired.Add([this](Vec3, Vec3, float speed, float, SceneObject*, float) {
            shots.push_back(Time::Now());
            boltSpeed = speed;
        });
    }
    ~DroneFight() override { EnemyBolt::Fired.Clear(); }

    /// Seconds until the scout fights.
    float UntilCombat()
    {
        const float began = Time::Now();
        while (scout.Current() != State::Combat && Time::Now() - began < 3)
            play.Frame();
        return Time::Now() - began;
    }

    Play play;
    SceneObject& craft = SceneObject::Create("Craft");
    PlayerVitals& pilot = craft.Add<PlayerVitals>();
    VoxelDroneAI& scout = DroneAt(Zero);
    std::vector<float> shots;
    float boltSpeed = 0;
};

} // namespace

TEST_F(DroneFight, HesitatesWhenThePilotLooksAtIt) { EXPECT_NEAR(UntilCombat(), 0.1f + FirstLook / 2, FirstLook / 2 + 2 * Step); }

TEST_F(DroneFight, HesitatesLongerWhenItSneaks)
{
    scout.style = Style::Sneaky;
    EXPECT_NEAR(UntilCombat(), 0.28f + FirstLook / 2, FirstLook / 2 + 2 * Step);
}

TEST_F(DroneFight, StrikesAtOnceWhenThePilotLooksAway)
{
    craft.Pose().SetRotation(NoTurn);
    EXPECT_LE(UntilCombat(), FirstLook + 2 * Step);
}

TEST_F(DroneFight, FiresBurstsOnTheBeat)
{
    UntilCombat();
    const float began = Time::Now();
    play.Seconds(8);
    ASSERT_GE(shots.size(), 7u);
    EXPECT_GE(shots[0] - began, 0.55f - Step);
    EXPECT_NEAR(boltSpeed, 46.27f, 0.01f);
    for (size_t i = 1; i < shots.size(); ++i) {
        const float wait = shots[i] - shots[i - 1];
        if (i % 3)
            EXPECT_NEAR(wait, 0.11f / 0.46666667f, Step) << i;
        else
            EXPECT_TRUE(wait > 1.7f && wait < 2.9f + 2 * Step) << i << ' ' << wait;
    }
    EXPECT_LT(pilot.Shield, 100);
}
