#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"
#include "game/flight/ShipFlightController.h"
#include "game/flight/ShipTrail.h"
#include "game/match/NetGame.h"
#include "game/sectors/SectorManager.h"
#include "game/weapons/LaserWeapon.h"

// A level has one start for one craft. From it, others are found that lie far from one another.
namespace Korvane::Net {

using Gameplay::ShipTrail;

namespace {

constexpr float Room = 1.6f;

Vec3 OpenStart(Vec3 home)
{
    if (ShipTrail::IsOpen(home, Room))
        return home;
    for (int out = 2; out <= 8; ++out)
        for (const Vec3 way : {Forward, Right, Left, Back})
            if (const Vec3 at = home + static_cast<float>(out) * way; ShipTrail::IsOpen(at, Room))
                return at;
    return home;
}

} // namespace

void NetGame::BuildSpawns(Vec3 home)
{
    constexpr size_t Most = 16;
    constexpr float Apart = 8;
    std::vector<Vec3> candidates;
    arenaCentre = {0, home.y, 0};
    if (Settings.mode == MatchMode::Arena && Settings.arena == Arena::Facility) {
        arenaCentre = Zero;
        if (auto* sectors = FindFirst<Sandbox::SectorManager>())
            for (const auto& room : sectors->Sectors()) { // every room is one
                const Vec3 middle = room->bounds.Centre(), size = room->bounds.Size() * 0.28f;
                const Vec3 at{middle.x, room->bounds.min.y + 3, middle.z};
                for (const Vec3 off : {Zero, Right * size.x, Left * size.x, Forward * size.z, Back * size.z})
                    candidates.push_back(at + off);
            }
    } else {
        for (const float height : {12.0f, 28.0f, 44.0f, 70.0f, 110.0f})
            for (const float out : {32.0f, 52.0f, 70.0f})
                for (int i = 0; i < 8; ++i) {
                    const float angle = glm::quarter_pi<float>() * static_cast<float>(i);
                    candidates.push_back({out * std::cos(angle), height, out * std::sin(angle)});
                }
    }
    std::erase_if(candidates, [](Vec3 at) { return !ShipTrail::IsOpen(at, Room); });

    spawns = {OpenStart(home)};
    while (!candidates.empty() && spawns.size() < Most) {
        const auto distance = [&](Vec3 at) {
            float nearest = INFINITY;
            for (const Vec3 taken : spawns)
                nearest = std::min(nearest, glm::distance(at, taken));
            return nearest;
        };
        const auto farthest = std::ranges::max_element(candidates, {}, distance);
        if (distance(*farthest) <= Apart)
            break;
        spawns.push_back(*farthest);
        candidates.erase(farthest);
    }
}

void NetGame::PlaceShip(size_t index)
{
    if (!spawns.empty())
        PlaceShip(spawns[index % spawns.size()], index % spawns.size() != 0);
}

void NetGame::PlaceShip(Vec3 at, bool turned)
{
    if (ship)
        ship->ResetPose(OpenStart(at), turned ? FacingFrom(at) : ship->Orientation());
}

/// Levels of the campaign have one place to arrive at. There the pilots fly beside one another, not in one another.
void NetGame::StepAside()
{
    constexpr float Apart = 2.5f, Clearance = 1;
    constexpr Vec3 Beside[]{Zero, Right, Left, Back};
    const Vec3 home = ship->Pose().Position(), at = home + ship->Orientation() * Beside[LocalSlot] * Apart;
    if (ShipTrail::IsOpen(at, Clearance) && !Physics::Line(home, at, KorvaneLayers::WallMask))
        ship->ResetPose(at, ship->Orientation());
}

/// Toward the middle, but rather into the open than at a wall.
Quat NetGame::FacingFrom(Vec3 at) const
{
    constexpr float Sight = 60;
    Vec3 inward{arenaCentre.x - at.x, 0, arenaCentre.z - at.z};
    inward = glm::dot(inward, inward) > 0.5f ? Normalised(inward) : Forward;
    Vec3 best = Forward;
    float most = -INFINITY;
    for (int i = 0; i < 16; ++i) {
        const Vec3 way = AngleAxis(22.5f * static_cast<float>(i), Up) * Forward;
        const Hit wall = Physics::Ray(at, way, Sight, KorvaneLayers::WallMask);
        if (const float score = 4 * glm::dot(way, inward) + (wall ? wall.distance : Sight); score > most) {
            most = score;
            best = way;
        }
    }
    return LookRotation(best);
}

void NetGame::ApplyArsenal()
{
    if (!weapon)
        return;
    weapon->ResetState();
    if (!Settings.fullArsenal)
        return;
    weapon->Arsenal().GrantAll();
    weapon->SetMissilesAndMode(weapon->fullRack, static_cast<int>(Weapons::LaserWeapon::Mode::PlasmaBlast));
}

} // namespace Korvane::Net
