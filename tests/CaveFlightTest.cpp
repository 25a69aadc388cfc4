#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/flight/ShipFlightController.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/gameplay/campaign/PlayerVitals.h"
#include "game/sandbox/SandboxBootstrap.h"
#include "game/sandbox/TunnelBuilder.h"
#include "game/scenes/Craft.h"
#include "game/voxels/KorvaneLayers.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Sandbox;

namespace {

/// Flies a cave with a gamepad as a pilot would: toward the next bend, shooting what is in the way.
class CavePilot {
public:
    explicit CavePilot(Flight::ShipFlightController& craft) : ship(craft) {}

    /// True when it has come to the reactor's cavern.
    bool Fly(Play& play, const TunnelBuilder::CaveLayout& cave, float seconds)
    {
        const auto& nodes = cave.nodes;
        size_t next = 1;
        const size_t last = static_cast<size_t>(cave.cavernMid.back());
        for (float flown = 0; flown < seconds; flown += 1.0f / 64) {
            const Vec3 at = ship.Pose().Position();
            while (next < last && glm::length(nodes[next].pos - at) < std::max(1.2f, nodes[next].r * 0.5f))
                ++next;
            farthest = next;
            if (next == last && glm::length(nodes[last].pos - at) < nodes[last].r)
                return true;
            Steer(nodes[next].pos - at);
            play.Frame();
        }
        return false;
    }
    size_t Farthest() const { return farthest; }

private:
    void Steer(Vec3 way)
    {
        LookForSnags();
        const bool clearing = Time::Now() < clearUntil;
        const Vec3 at = ship.Pose().Position(), toward = clearing ? snag - at : way, local = ship.Pose().DirectionToLocal(Normalised(toward));
        const float yaw = glm::degrees(std::atan2(local.x, local.z)), pitch = glm::degrees(std::asin(glm::clamp(local.y, -1.0f, 1.0f)));
        const Hit wall = Physics::Ray(at, ship.Pose().Forward(), 7, KorvaneLayers::WallMask);
        PadReading pad;
        pad.connected = true;
        pad.rightStick = glm::clamp(Vec2{yaw, pitch} / 25.0f, Vec2{-1}, Vec2{1});
        pad.leftStick.y = clearing ? -0.4f : std::abs(yaw) < 40 ? 0.6f : 0;
        if (std::abs(yaw) < 10 && (clearing || (wall && wall.distance < glm::length(way)))) {
            pad.rightTrigger = 1;
            pad.buttons |= 1u << PadReading::RightTriggerPress;
        }
        Input::FeedPad(pad);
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

    Vec3 snag{0};
    float clearUntil = 0;
    Flight::ShipFlightController& ship;
    size_t farthest = 0;
};

} // namespace

/// From the entrance through rubble and grate to the reactor's cavern, with nothing but a gamepad.
TEST(GeneratedCave, CanBeFlownFromEndToEnd)
{
    Play play;
    SceneObject::Create("Effects").Add<FX::FxSystem>();
    SceneObject::Create("Debris Pool").Add<FX::VoxelDebrisPool>();
    SceneObject& craft = Levels::PlaceCraft(TunnelBuilder::SpawnPosition, NoTurn, false);
    auto& level = SceneObject::Create("Level").Add<SandboxBootstrap>();
    level.layout = SandboxBootstrap::Layout::TunnelPrototype;
    play.Frames(2);
    CavePilot pilot(*craft.Get<Flight::ShipFlightController>());
    EXPECT_TRUE(pilot.Fly(play, TunnelBuilder::Last, 240))
        << "stuck before node " << pilot.Farthest() << " of " << TunnelBuilder::Last.nodes.size();
    EXPECT_FALSE(craft.Get<Gameplay::PlayerVitals>()->Dead());
    EXPECT_TRUE(play.Complaints().empty()) << play.Complaints().front();
}
