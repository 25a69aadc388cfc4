#include "engine/app/App.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/physics/SweptBody.h"
#include "game/campaign/SectorGate.h"
#include "game/enemies/UlmecBoss.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/match/NetAutoTest.h"
#include "game/match/RemotePilot.h"
#include "game/pilot/PlayerVitals.h"
#include "game/voxels/VoxelWorld.h"

// Through the campaign's levels: together, from gate to gate, or alone.
namespace Korvane::Net {

using Gameplay::SectorGate;

/// Host and guest take turns to fly the gate, and the other must come along.
Routine NetAutoTest::Campaign()
{
    constexpr float Patience = 90, Arrived = 5;
    DescribeLevel();
    bool mayFly = hosting;
    for (const std::string scene : {"CampaignFacility", "CampaignGauntlet", "CampaignFusionCore"}) {
        co_await RealSeconds(Arrived);
        if (std::exchange(mayFly, !mayFly) && !FlyTo(scene))
            co_return Fail("no gate leads to " + scene);
        deadline = Time::Real() + Patience;
        while ((Scenes::Active() != scene || !game->Built || !game->LocalShip()) && Time::Real() < deadline) {
            if (Scenes::Active() == scene)
                aiming = nullptr;
            co_await NextFrame();
        }
        aiming = nullptr;
        if (Scenes::Active() != scene)
            co_return Fail("never came to " + scene);
        DescribeLevel();
        while (!(Other() && Other()->Seen) && Time::Real() < deadline)
            co_await NextFrame();
        co_await RealSeconds(Arrived);
        if (!game->InMatch)
            co_return Fail("the other pilot has left");
        if (hosting)
            FellBoss();
        else
            game->LocalVitals()->TakeDamage(10000, Zero);
        co_await RealSeconds(Arrived);
        Say("dead={} enemies={} other seen={}", game->LocalVitals()->Dead(), game->EnemiesAlive(), Other() && Other()->Alive());
    }
    Run(End());
}

/// Equal lines on both machines: equal levels.
void NetAutoTest::DescribeLevel()
{
    int64_t cells = 0, worlds = 0;
    for (const auto& world : Voxels::VoxelWorld::All)
        cells = cells * 31 + world->SolidCount + ++worlds;
    Say("level {}: {} worlds, cells {:x}, {} enemies, layout={:.2f}", Scenes::Active(), worlds, cells, game->EnemiesAlive(),
        game->LayoutChecksum());
}

/// Through the gate that leads there, whatever it asks for.
bool NetAutoTest::FlyTo(const std::string& scene)
{
    constexpr float RunUp = 4, Speed = 12; // metres, and metres a second
    const auto gate = std::ranges::find_if(SectorGate::Active, [&](const auto& one) { return one && one->sceneName == scene; });
    if (gate == SectorGate::Active.end())
        return false;
    (*gate)->unlockCondition = [] { return true; };
    const Vec3 at = (*gate)->Pose().Position(), way = (*gate)->Pose().Forward();
    Place(at - way * RunUp, at);
    aiming = [this, way] {
        if (auto* ship = game->LocalShip()) // until the next level begins
            ship->Object().Get<SweptBody>()->SetVelocity(way * Speed);
    };
    return true;
}

void NetAutoTest::FellBoss()
{
    for (const auto& enemy : game->Enemies())
        if (enemy && enemy->Object().Get<Gameplay::UlmecBoss>()) {
            Say("a boss falls");
            return enemy->Object().Get<Voxels::VoxelWorld>()->Shatter();
        }
}

Routine NetAutoTest::Tour()
{
    co_await RealSeconds(2);
    for (const char* scene : {"CampaignHub", "CampaignFacility", "CampaignGauntlet", "CampaignFusionCore", "CampaignHive"}) {
        Scenes::Load(scene);
        co_await NextFrame();
        co_await RealSeconds(7);
        Say("solo {}: ship={} enemies={} fps={:.0f}", scene, FindFirst<Flight::ShipFlightController>() != nullptr,
            FindAll<Gameplay::VoxelDroneAI>().size(), 1 / std::max(Time::UnscaledDelta(), 0.0001f));
        if (!shots.empty())
            Shot(scene);
    }
    LogFrameProfile();
    Say("DONE");
    App::Quit();
}

} // namespace Korvane::Net
