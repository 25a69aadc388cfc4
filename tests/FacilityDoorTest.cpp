#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/campaign/KeycardDoor.h"
#include "game/common/Eye.h"
#include "game/common/LevelInfo.h"
#include "game/doors/MultiSlidingDoor.h"
#include "game/flight/ShipFlightController.h"
#include "game/lamps/DeadLampSparks.h"
#include "game/lamps/FacilityLight.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/levels/Craft.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Korvane;
using Voxels::VoxelType;

namespace {

class FacilityDoor : public testing::Test {
protected:
    FacilityDoor()
    {
        Scenes::Register("Hall", [] {});
        Scenes::Load("Hall");
        play.Frame();
        run.Active = true;
        craft = Levels::PlaceCraft({0, 0, -60}, NoTurn, true);
        level = SceneObject::Create("Level");
        play.Frame();
    }
    /// Whether the craft could fly through the doorway at the origin.
    bool Open() const
    {
        for (const auto& blocker : level->AllInChildren<BoxCollider>(true))
            if (blocker->IsEnabled())
                return false;
        return true;
    }
    void FlyTo(Vec3 place) { craft->Get<Flight::ShipFlightController>()->ResetPose(place, NoTurn); }

    Play play;
    Gameplay::CampaignRunState& run = Gameplay::CampaignRunState::Ensure();
    Ref<SceneObject> craft, level;
};

} // namespace

TEST_F(FacilityDoor, SlidesOpenAheadOfThePilotAndShutsBehind)
{
    Facility::MultiSlidingDoor::Create(*level, Zero, 2, 10, 8, nullptr, nullptr, "", nullptr, false);
    play.Seconds(1);
    EXPECT_FALSE(Open());
    FlyTo({0, 0, -15});
    play.Seconds(1);
    EXPECT_TRUE(Open());
    FlyTo({0, 0, 20});
    play.Seconds(1);
    EXPECT_TRUE(Open()) << "not yet far enough";
    FlyTo({0, 0, 40});
    play.Seconds(1);
    EXPECT_FALSE(Open());
}

TEST_F(FacilityDoor, OpensForASteeredMissileAndStaysOpenOverItsPilot)
{
    Facility::MultiSlidingDoor::Create(*level, Zero, 2, 10, 8, nullptr, nullptr, "", nullptr, false);
    auto& nose = SceneObject::Create("Nose").Add<Camera>();
    Korvane::Eye::guest = nose;
    nose.Pose().SetPosition({0, 0, -15});
    play.Seconds(1);
    EXPECT_TRUE(Open());
    FlyTo(Zero);
    nose.Pose().SetPosition({0, 0, 100});
    play.Seconds(1);
    EXPECT_TRUE(Open());
}

TEST_F(FacilityDoor, StaysOpenWhileItIsForcedThoughNoPilotIsNear)
{
    Facility::MultiSlidingDoor::Create(*level, Zero, 2, 10, 8, nullptr, nullptr, "", nullptr, false);
    for (int i = 0; i < 5; ++i) {
        Facility::MultiSlidingDoor::OpenNear({0, 0, 5}, 10);
        play.Seconds(0.4f);
    }
    EXPECT_TRUE(Open());
    play.Seconds(2);
    EXPECT_FALSE(Open());
}

TEST_F(FacilityDoor, WantsTheKeycardOfItsColourAndRemembersIt)
{
    using Gameplay::KeycardColor, Gameplay::KeycardDoor;
    auto& door = KeycardDoor::Create(*level, "vault", KeycardColor::Red, Zero, 2, 10, 8, nullptr);
    run.keycards.insert(KeycardColor::Blue);
    FlyTo({0, 0, -6});
    play.Seconds(1);
    EXPECT_FALSE(Open());
    run.keycards.insert(KeycardColor::Red);
    play.Seconds(1);
    EXPECT_TRUE(Open());
    EXPECT_TRUE(door.IsUnlocked());

    door.Object().Destroy();
    run.keycards.clear();
    play.Frame();
    EXPECT_TRUE(KeycardDoor::Create(*level, "vault", KeycardColor::Red, Zero, 2, 10, 8, nullptr).IsUnlocked());
}

TEST(FacilityLight, DimsWithItsCellsAndDiesWithThem)
{
    Play play;
    auto& shell = SolidBox(Int3{24});
    const auto put = [&](int x, VoxelType type) { shell.VoxelData()[shell.Index({x, 12, 12})] = static_cast<uint8_t>(type); };
    for (int x = 8; x < 16; ++x)
        put(x, VoxelType::LightPanel);
    auto& lamp = SceneObject::Create("Lamp").Add<PointLight>();
    const Vec3 anchor = shell.Pose().PointToWorld(Vec3{12.5f} * 0.25f);
    auto* fixture = Facility::FacilityLight::BindToWorld(&lamp, &shell, anchor, 1.6f);
    ASSERT_TRUE(fixture);
    play.Seconds(0.5f);
    const float whole = lamp.ShownIntensity();
    put(8, VoxelType::Air);
    play.Seconds(0.5f);
    EXPECT_LT(lamp.ShownIntensity(), whole);
    EXPECT_GT(lamp.ShownIntensity(), 0.3f * whole);
    put(9, VoxelType::Air);
    play.Seconds(3);
    EXPECT_FALSE(lamp.IsEnabled());
}

TEST(FacilityLight, StaysDarkOnceItsCellsAreGone)
{
    Play play;
    auto& eye = SceneObject::Create("Eye").Add<Camera>();
    eye.Pose().SetPosition({0, 0, -5});
    auto& shell = SolidBox(Int3{24});
    shell.BackupPower = true;
    const auto paint = [&](VoxelType type) {
        for (int x = 10; x < 15; ++x)
            shell.VoxelData()[shell.Index({x, 12, 12})] = static_cast<uint8_t>(type);
    };
    const auto hang = [&]() -> PointLight& {
        auto& lamp = SceneObject::Create("Lamp").Add<PointLight>();
        Facility::FacilityLight::BindToWorld(&lamp, &shell, shell.Pose().PointToWorld(Vec3{12.5f} * 0.25f), 1);
        Facility::PropFillLightCuller::Register(lamp);
        return lamp;
    };
    paint(VoxelType::EmergencyLamp);
    const PointLight& shot = hang();
    play.Seconds(0.5f);
    EXPECT_TRUE(shot.IsEnabled());
    paint(VoxelType::Air);
    play.Seconds(2);
    EXPECT_FALSE(shot.IsEnabled()) << "it lies near the eye, but has no current";

    paint(VoxelType::EmergencyLamp);
    const PointLight& asleep = hang();
    paint(VoxelType::Air); // before its first frame
    play.Frames(3);
    EXPECT_FALSE(asleep.IsEnabled());
}

TEST(FacilityLight, FarOnesGoOutAndStubsSparkAlsoInALevelThatIsBuiltAgain)
{
    Play play;
    SceneObject::Create("Eye").Add<Camera>().main = true;
    const Vec3 far = Forward * (Facility::PropFillLightCuller::CullMeters + 1);
    for (SceneObject* level = nullptr; const char* name : {"Level", "Level again"}) {
        if (level)
            level->Destroy(); // a destroyed object lasts until the frame's end
        level = &SceneObject::Create(name);
        auto& lamp = SceneObject::Create("Lamp", level).Add<PointLight>();
        Facility::PropFillLightCuller::Register(lamp);
        EXPECT_TRUE(Facility::DeadLampSparks::Spawn(level, far, Up)) << name;
        play.Frame();
        lamp.Pose().SetPosition(far);
        play.Frames(3);
        EXPECT_FALSE(lamp.IsEnabled()) << name;
    }
}

TEST(FacilityLight, APulsingLampBurnsOnDuringAnEscape)
{
    Play play;
    auto& lamp = SceneObject::Create("Lamp").Add<PointLight>();
    Facility::FacilityLight::BindToWorld(&lamp, &SolidBox(Int3{24}), Zero, 0)->Pulse();
    while (lamp.ShownIntensity() > 0.7f * lamp.intensity && Time::Now() < 30)
        play.Frame();
    EXPECT_LE(lamp.ShownIntensity(), 0.7f * lamp.intensity);
    LevelInfo::Current().isEscaping = true; // in the middle of a pulse
    play.Frames(2);
    LevelInfo::Current().isEscaping = false;
    EXPECT_EQ(lamp.ShownIntensity(), lamp.intensity);
}
