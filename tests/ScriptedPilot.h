#pragma once
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/pilot/PlayerVitals.h"
#include "game/reactor/ReactorCore.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <vector>

namespace Korvane {

/// Flies with a gamepad as a pilot would: toward the next bend, shooting what is in the way and whoever hunts it.
class ScriptedPilot {
public:
    struct Stop {
        Vec3 pos;
        float r; ///< how much room there is
    };

    ScriptedPilot(Play& session, Flight::ShipFlightController& craft) : play(session), ship(craft) {}

    /// From bend to bend; true when it has come within `reach` of the last one.
    bool Fly(const std::vector<Stop>& way, float reach, float seconds)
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
    /// Fires from where it is at what is left of the reactor's heart; true when that was all of it.
    bool ShootOut(const Ref<Gameplay::ReactorCore>& core, Voxels::VoxelType heart, float seconds)
    {
        const auto isGone = [&] { return !core || core->IsDestroyed; }; // its wreck may go in the frame of the last hit
        for (float flown = 0; flown < seconds && !isGone(); flown += 1.0f / 64) {
            const Vec3 way = LowestOf(heart, *core->Object().Get<Voxels::VoxelWorld>()) - ship.Pose().Position();
            Input::FeedPad(Aim(ship.Pose().DirectionToLocal(Normalised(way)), 0, true));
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
    static Vec3 LowestOf(Voxels::VoxelType heart, const Voxels::VoxelWorld& column)
    {
        for (int y = 0; y < column.Dims.y; ++y)
            for (int z = 0; z < column.Dims.z; ++z)
                for (int x = 0; x < column.Dims.x; ++x)
                    if (column.Get({x, y, z}) == heart)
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

} // namespace Korvane
