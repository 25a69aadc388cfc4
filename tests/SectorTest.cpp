#include "engine/audio/Sound.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "engine/render/ShaderValues.h"
#include "game/common/Korvane.h"
#include "game/common/Notices.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/lamps/TrailBeacon.h"
#include "game/pilot/PlayerVitals.h"
#include "game/power/FacilityEmergency.h"
#include "game/reactor/ReactorCore.h"
#include "game/sectors/SectorAlarmManager.h"
#include "game/sectors/SectorManager.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Sandbox;
using Korvane::Gameplay::PlayerVitals;
using Korvane::Gameplay::ReactorCore;
using Korvane::Gameplay::VoxelDroneAI;

namespace {

/// A level root with sectors in a row along x, each 10 m long, and a pilot who can be moved about.
class Sectors : public testing::Test {
protected:
    Sectors() { pilot.Add<PlayerVitals>(); }

    SectorManager::Sector& Add(int place, float margin, SectorManager::Populate populate = {})
    {
        const Vec3 centre{place * 10.0f + 5, 0, 0};
        return manager.Register(std::to_string(place), Bounds::Around(centre, Vec3{5}), margin, std::move(populate));
    }
    void Fly(float x)
    {
        pilot.Pose().SetPosition({x, 0, 0});
        play.Seconds(SectorManager::TickSeconds + 0.02f);
    }
    VoxelDroneAI& Drone(SceneObject& parent, Vec3 at)
    {
        SceneObject& body = SceneObject::Create("Drone", parent);
        body.Pose().SetPosition(at - VoxelDroneAI::DefaultCenterLocal);
        return body.Add<VoxelDroneAI>();
    }

    Play play;
    SceneObject& root = SceneObject::Create("Root");
    SceneObject& pilot = SceneObject::Create("Pilot");
    SectorManager& manager = SectorManager::Attach(root);
};

} // namespace

TEST_F(Sectors, WakeAtTheirMarginAndSleepTenMetresLater)
{
    const auto& sector = Add(0, 3); // raised to 6 m
    const struct {
        float x;
        bool awake;
    } flight[] = {{10, true}, {25.9f, true}, {26.1f, false}, {16.2f, false}, {15.9f, true}, {25.9f, true}};
    for (const auto& [x, awake] : flight) {
        Fly(x);
        EXPECT_EQ(sector.awake, awake) << x;
        EXPECT_EQ(sector.contentRoot->IsActive(), awake) << x;
    }
    manager.RefreshNow({16.2f, 0, 0}); // after a jump only the margin counts
    EXPECT_FALSE(sector.awake);
}

TEST_F(Sectors, FillOneByOneAsThePilotComesNear)
{
    int filled = 0;
    for (int i = 0; i < 3; ++i)
        Add(i, 10, [&](SceneObject& content) {
            ++filled;
            EXPECT_FALSE(content.IsActive()); // built asleep, woken as a whole
        });
    Fly(500);
    EXPECT_EQ(filled, 0);
    pilot.Pose().SetPosition({15, 0, 0});
    play.Seconds(SectorManager::TickSeconds);
    EXPECT_EQ(filled, 1);
    play.Seconds(SectorManager::TickSeconds + 0.02f);
    EXPECT_EQ(filled, 2);
    play.Seconds(1);
    Fly(500);
    Fly(15);
    play.Seconds(1);
    EXPECT_EQ(filled, 3); // each sector is filled only once
}

TEST_F(Sectors, FurtherViewersKeepThemAwakeUntilTheyAreGone)
{
    const auto& sector = Add(0, 6);
    SceneObject& other = SceneObject::Create("Other Pilot");
    SectorManager::ExtraViewers = {&other};
    Fly(500);
    EXPECT_TRUE(sector.awake);
    other.Destroy();
    play.Frame();
    Fly(500);
    EXPECT_FALSE(sector.awake);
    SectorManager::ExtraViewers.clear();
}

TEST_F(Sectors, HuntersOutliveTheSleepOfTheirSector)
{
    const auto& sector = Add(0, 6);
    VoxelDroneAI& hunter = Drone(*sector.contentRoot, {5, 0, 0});
    VoxelDroneAI& guard = Drone(*sector.contentRoot, {5, 0, 3});
    pilot.Pose().SetPosition({26, 0, 0});
    play.Frame();
    hunter.Alert({0, 0, 0}, false);
    Fly(500);
    EXPECT_TRUE(hunter.IsActive());
    EXPECT_FALSE(guard.IsActive());
    EXPECT_EQ(VoxelDroneAI::Active.size(), 1u);
}

TEST_F(Sectors, AReactorThatWasShotInItsSleepIsSilentWhenItWakes)
{
    const auto& sector = Add(0, 6);
    Fly(500);
    auto& core = ReactorCore::Build(*sector.contentRoot, {5, 0, 0}, 1);
    core.Detonate(core.Center());
    Fly(5);
    ASSERT_TRUE(core.IsActive());
    for (const AudioSource* source : sector.contentRoot->AllInChildren<AudioSource>(true))
        EXPECT_FALSE(source->IsPlaying());
}

TEST_F(Sectors, AnAlarmReddensTheSectorAndItsNeighboursAndLiftsOnceItIsQuiet)
{
    for (const int place : {0, 1, 4})
        Add(place, 1000);
    const auto lamp = [&](int sector, const char* name) -> Light& {
        auto& light = SceneObject::Create(name, *manager.Sectors()[sector]->contentRoot).Add<PointLight>();
        light.color = Color{0, 0, 1, 1};
        light.intensity = 4;
        return light;
    };
    Light &near = lamp(0, "Lamp"), &neighbour = lamp(1, "Lamp"), &glow = lamp(0, "Prop Glow"), &far = lamp(2, "Lamp");
    VoxelDroneAI& drone = Drone(root, {5, 0, 0});
    pilot.Pose().SetPosition({0, 900, 0});
    play.Frame();

    EXPECT_TRUE(SectorAlarmManager::RaiseAlarm({5, 0, 0}, {5, 0, 4}));
    EXPECT_FALSE(SectorAlarmManager::RaiseAlarm({5, 0, 0}, {5, 0, 4}));
    EXPECT_EQ(drone.Current(), VoxelDroneAI::State::Search);
    EXPECT_EQ(ShaderGlobals().Float("_KvnAlertCount"), 2);
    play.Frame();
    for (const Light* red : {&near, &neighbour}) {
        EXPECT_EQ(red->ShownColor(), SectorAlarmManager::AlarmRed);
        EXPECT_GE(red->ShownIntensity(), 4 * 0.43f);
        EXPECT_LE(red->ShownIntensity(), 4.0f);
    }
    for (const Light* calm : {&glow, &far})
        EXPECT_EQ(calm->ShownColor().b, 1);

    drone.Object().Destroy();
    play.Seconds(2.5f);
    EXPECT_TRUE(SectorAlarmManager::AnyAlerted()); // the alarm lasts at least 3 s
    play.Seconds(1.6f);
    EXPECT_FALSE(SectorAlarmManager::AnyAlerted());
    EXPECT_EQ(near.ShownColor().b, 1);
    EXPECT_EQ(near.ShownIntensity(), 4);
    EXPECT_EQ(ShaderGlobals().Float("_KvnAlertCount"), 0);
    ASSERT_EQ(Korvane::Notices::Current().size(), 1u);
    EXPECT_EQ(Korvane::Notices::Current()[0].label, "SECTOR CLEAR · ALERT LIFTED");
}

TEST_F(Sectors, NoneIsCalledClearWhileThePilotIsHuntedFromAnother)
{
    Add(0, 1000);
    VoxelDroneAI& hunter = Drone(root, {200, 0, 0});
    pilot.Pose().SetPosition({230, 0, 0});
    play.Frame();
    SectorAlarmManager::RaiseAlarm({5, 0, 0}, {5, 0, 4});
    hunter.Alert(pilot.Pose().Position(), false);
    play.Seconds(4.1f);
    EXPECT_FALSE(SectorAlarmManager::AnyAlerted());
    EXPECT_TRUE(hunter.IsAlerted());
    EXPECT_TRUE(Korvane::Notices::Current().empty());
}

TEST_F(Sectors, AnAlarmFarFromAllOfThemMakesABoxOfItsOwn)
{
    Add(0, 1000);
    EXPECT_TRUE(SectorAlarmManager::RaiseAlarm({40, 0, 0}, Zero));
    EXPECT_TRUE(SectorAlarmManager::IsPositionAlerted({69, 17, 29}));
    EXPECT_FALSE(SectorAlarmManager::IsPositionAlerted({71, 0, 0}));
    EXPECT_FALSE(SectorAlarmManager::IsSectorAlerted(manager.Sectors()[0].get()));
}

TEST_F(Sectors, BeyondTheSixteenthZoneASectorCanStillRaiseItsAlarmLater)
{
    for (int i = 0; i < 18; ++i)
        manager.Register("crowd", Bounds::Around({5, 0, 0}, Vec3{5}), 1000);
    EXPECT_TRUE(SectorAlarmManager::RaiseAlarm({5, 0, 0}, Zero));
    EXPECT_EQ(ShaderGlobals().Float("_KvnAlertCount"), SectorAlarmManager::MaxZones);
    play.Seconds(5);
    EXPECT_FALSE(SectorAlarmManager::AnyAlerted());
    EXPECT_TRUE(SectorAlarmManager::RaiseAlarm({5, 0, 0}, Zero));
}

TEST(TrailBeacon, ItsWaveRunsTowardTheObjectiveAndBackDuringTheEscape)
{
    Play play;
    SceneObject& trail = SceneObject::Create("Trail");
    std::vector<const Light*> row;
    for (int i = 0; i < 8; ++i)
        row.push_back(TrailBeacon::Create(trail, {0, 0, i * 7.5f}, i, false).Object().Get<Light>());
    EXPECT_NEAR(row[0]->color.g, 0.565f, 1e-3f); // amber, a quarter of the way to white
    EXPECT_NEAR(row[0]->color.b, 0.295f, 1e-3f);

    const auto crest = [&] {
        return std::max_element(row.begin(), row.end(), [](auto a, auto b) { return a->intensity < b->intensity; }) - row.begin();
    };
    for (const bool reverse : {false, true}) {
        TrailBeacon::Reverse = reverse;
        for (play.Frame(); crest() != 3;)
            play.Frame();
        while (crest() == 3)
            play.Frame();
        EXPECT_EQ(crest(), reverse ? 2 : 4);
    }
}

TEST(TrailBeacon, ShinesFurtherInTheDark)
{
    Play play;
    Korvane::Facility::FacilityEmergency::Begin(false, true, 1);
    SceneObject& trail = SceneObject::Create("Trail");
    const Light& light = *TrailBeacon::Create(trail, Zero, 0, true, Color{1}, 2).Object().Get<Light>();
    EXPECT_FLOAT_EQ(light.range, 14 * 2 * 1.5f);
    EXPECT_FLOAT_EQ(light.intensity, 6.5f * 2.5f);
    EXPECT_EQ(light.color, Color{1});
}
