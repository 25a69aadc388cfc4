#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/campaign/MissionController.h"
#include "game/caves/TunnelBuilder.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/pilot/PlayerVitals.h"
#include "game/reactor/ReactorCore.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Sandbox;
using Gameplay::MissionController;

namespace {

/// Flies a cave with a gamepad as a pilot would: toward the next bend, shooting what is in the way and whoever hunts it.
class CavePilot {
public:
    CavePilot(Play& session, Flight::ShipFlightController& craft) : play(session), ship(craft) {}

    /// From bend to bend; true when it has come within `reach` of the last one.
    bool Fly(const std::vector<TunnelBuilder::Node>& way, float reach, float seconds)
    {
        const size_t last = way.size() - 1;
        size_t next = 0;
        for (float flown = 0; flown < seconds; flown += 1.0f / 64) {
            const Vec3 at = ship.Pose().Position();
            while (next < last && glm::length(way[next].pos - at) < std::max(1.2f, way[next].r * 0.5f))
                ++next;
            stuckBefore = next;
            if (next == last && glm::length(way[last].pos - at) < reach)
                return true;
            if (const auto* foe = Foe())
                Fight(WeakSpot(*foe) - at);
            else
                Steer(way[next].pos - at);
            play.Frame();
        }
        return false;
    }
    /// Fires from where it is at what is left of the reactor's rod; true when that was all of it.
    bool ShootOut(const Ref<Gameplay::ReactorCore>& core, float seconds)
    {
        const auto isGone = [&] { return !core || core->IsDestroyed; }; // its wreck may go in the frame of the last hit
        for (float flown = 0; flown < seconds && !isGone(); flown += 1.0f / 64) {
            const Vec3 toRod = LowestOfRod(*core->Object().Get<Voxels::VoxelWorld>()) - ship.Pose().Position();
            Input::FeedPad(Aim(ship.Pose().DirectionToLocal(Normalised(toRod)), 0, true));
            play.Frame();
        }
        return isGone();
    }
    size_t StuckBefore() const { return stuckBefore; }

private:
    /// Fires without ever standing still. Whether one survives that is a matter of luck, so it is not asked here.
    void Fight(Vec3 way)
    {
        ship.Object().Get<Gameplay::PlayerVitals>()->SetVitals(270, 100);
        PadReading pad = Aim(ship.Pose().DirectionToLocal(Normalised(way)), 0, true);
        pad.leftStick = {std::fmod(Time::Now(), 2.2f) < 1.1f ? 1 : -1, 0};
        Input::FeedPad(pad);
    }
    /// The nearest enemy in sight.
    const Gameplay::VoxelDroneAI* Foe() const
    {
        const Vec3 at = ship.Pose().Position();
        const Gameplay::VoxelDroneAI* nearest = nullptr;
        float distance = 35;
        for (const auto& drone : Gameplay::VoxelDroneAI::Active)
            if (const float away = glm::distance(drone->Center(), at);
                away < distance && !Physics::Line(at, drone->Center(), KorvaneLayers::WallMask)) {
                distance = away;
                nearest = drone.Get();
            }
        return nearest;
    }
    /// Any cell of its core: a shot at its middle may fly through a hole.
    static Vec3 WeakSpot(const Gameplay::VoxelDroneAI& foe)
    {
        auto& hull = *foe.Object().Get<Voxels::VoxelWorld>();
        const std::span<const uint8_t> cells = hull.VoxelData();
        const auto core = std::ranges::find(cells, static_cast<uint8_t>(Voxels::VoxelType::RobotCore));
        return core == cells.end() ? foe.Center() : hull.VoxelCenterWorld(hull.Coord(core - cells.begin()));
    }
    static Vec3 LowestOfRod(const Voxels::VoxelWorld& column)
    {
        for (int y = 0; y < column.Dims.y; ++y)
            for (int z = 0; z < column.Dims.z; ++z)
                for (int x = 0; x < column.Dims.x; ++x)
                    if (column.Get({x, y, z}) == Voxels::VoxelType::RobotCore)
                        return column.VoxelCenterWorld({x, y, z});
        return column.Pose().Position();
    }
    static PadReading Aim(Vec3 local, float thrust, bool fire)
    {
        const float yaw = glm::degrees(std::atan2(local.x, local.z)),
                    pitch = glm::degrees(std::asin(glm::clamp(local.y, -1.0f, 1.0f)));
        PadReading pad;
        pad.connected = true;
        pad.rightStick = glm::clamp(Vec2{yaw, pitch} / 25.0f, Vec2{-1}, Vec2{1});
        pad.leftStick.y = std::abs(yaw) < 40 || thrust < 0 ? thrust : 0;
        if (std::abs(yaw) < 10 && fire) {
            pad.rightTrigger = 1;
            pad.buttons |= 1u << PadReading::RightTriggerPress;
        }
        return pad;
    }
    void Steer(Vec3 way)
    {
        LookForSnags();
        const bool clearing = Time::Now() < clearUntil;
        const Vec3 at = ship.Pose().Position(), toward = clearing ? snag - at : way;
        const Hit wall = Physics::Ray(at, ship.Pose().Forward(), 7, KorvaneLayers::WallMask);
        Input::FeedPad(Aim(ship.Pose().DirectionToLocal(Normalised(toward)), clearing ? -0.4f : 0.6f,
                           clearing || (wall && wall.distance < glm::length(way))));
    }

    /// What holds the hull is shot away from a little farther back: struts of the rubble hang in a hole one flies into.
    void LookForSnags()
    {
        if (ship.Speed() > 1 || Time::Now() < clearUntil + 0.5f)
            return;
        const Vec3 at = ship.Pose().Position();
        std::vector<Collider*> near;
        Physics::OverlapAll(at, 0.6f, near, KorvaneLayers::WallMask);
        for (const Collider* edge : near)
            if (Vec3 out; Physics::Penetration(at, 0.6f, *edge, out) > 0) {
                snag = at - out * 0.6f;
                clearUntil = Time::Now() + 1;
            }
    }

    Play& play;
    Flight::ShipFlightController& ship;
    Vec3 snag{0};
    float clearUntil = 0;
    size_t stuckBefore = 0;
};

} // namespace

/// Through rubble and grate to the reactor, which is shot out, back through the portal in time and on into the next
/// cave, with nothing but a gamepad.
TEST(GeneratedCave, CanBePlayedFromEndToEnd)
{
    Play play;
    Scenes::Load("TunnelPrototype");
    play.Frames(3);
    const TunnelBuilder::CaveLayout cave = TunnelBuilder::Last;
    const int reactorsCavern = cave.cavernMid.back();
    auto& craft = *FindFirst<Flight::ShipFlightController>();
    const Ref<MissionController> mission(MissionController::Current());
    CavePilot pilot(play, craft);
    Gameplay::PlayerVitals::Invincible = true; // it flies straight on, whoever shoots at it

    std::vector<TunnelBuilder::Node> way(cave.nodes.begin(), cave.nodes.begin() + reactorsCavern + 1);
    ASSERT_TRUE(pilot.Fly(way, way.back().r, 240)) << "stuck before node " << pilot.StuckBefore() << " of " << way.size();
    ASSERT_TRUE(pilot.ShootOut(FindFirst<Gameplay::ReactorCore>(), 30));
    EXPECT_EQ(mission->CurrentPhase, MissionController::Phase::Escape);

    std::reverse(way.begin(), way.end());
    way.push_back(way.back());
    way.back().pos = cave.portal;
    ASSERT_TRUE(pilot.Fly(way, 0.9f, mission->EscapeSeconds()))
        << "stuck before node " << pilot.StuckBefore() << " on the way back";
    play.Frame();
    EXPECT_EQ(mission->CurrentPhase, MissionController::Phase::Complete);
    EXPECT_FALSE(craft.Object().Get<Gameplay::PlayerVitals>()->Dead());
    Gameplay::PlayerVitals::Invincible = false;

    Input::FeedPad({.connected = true});
    play.Seconds(1.1f);
    Input::FeedPad({.connected = true, .buttons = 1u << PadReading::A});
    play.Frames(3);
    EXPECT_FALSE(mission);
    ASSERT_TRUE(MissionController::Current());
    EXPECT_EQ(MissionController::Current()->CurrentPhase, MissionController::Phase::Breach);
    EXPECT_NE(TunnelBuilder::Last.seed, cave.seed);
    EXPECT_LT(glm::distance(craft.Pose().Position(), TunnelBuilder::SpawnPosition), 0.5f);
    EXPECT_TRUE(play.Complaints().empty()) << play.Complaints().front();
}
