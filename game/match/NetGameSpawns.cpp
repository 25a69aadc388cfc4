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

Vec3 OpenNear(Vec3 home) { return ShipTrail::OpenNear(home, Room, {}, 0); }

std::vector<Vec3> PlacesInRooms()
{
    constexpr float Height = 3, Aside = 0.28f; // metres above the floor; share of the room
    std::vector<Vec3> places;
    if (auto* sectors = FindFirst<Sandbox::SectorManager>())
        for (const auto& room : sectors->Sectors()) { // every room is one
            const Vec3 middle = room->bounds.Centre(), aside = room->bounds.Size() * Aside;
            const Vec3 at{middle.x, room->bounds.min.y + Height, middle.z};
            for (const Vec3 off : {Zero, Right * aside.x, Left * aside.x, Forward * aside.z, Back * aside.z})
                places.push_back(at + off);
        }
    return places;
}

/// Around the middle of a vault, where its core hangs.
std::vector<Vec3> PlacesInHall()
{
    std::vector<Vec3> places;
    for (const float height : {12.0f, 28.0f, 44.0f, 70.0f, 110.0f})
        for (const float out : {32.0f, 52.0f, 70.0f})
            for (int i = 0; i < 8; ++i) {
                const float angle = glm::quarter_pi<float>() * static_cast<float>(i);
                places.push_back({out * std::cos(angle), height, out * std::sin(angle)});
            }
    return places;
}

} // namespace

void NetGame::BuildSpawns(Vec3 home)
{
    constexpr size_t Most = 16;
    constexpr float Apart = 8;
    const bool inRooms = Settings.mode == MatchMode::Arena && Settings.arena == Arena::Facility;
    std::vector<Vec3> places = inRooms ? PlacesInRooms() : PlacesInHall();
    std::erase_if(places, [](Vec3 at) { return !ShipTrail::IsOpen(at, Room); });

    spawns = {OpenNear(home)};
    while (!places.empty() && spawns.size() < Most) {
        const auto distance = [&](Vec3 at) {
            float nearest = INFINITY;
            for (const Vec3 taken : spawns)
                nearest = std::min(nearest, glm::distance(at, taken));
            return nearest;
        };
        const auto farthest = std::ranges::max_element(places, {}, distance);
        if (distance(*farthest) <= Apart)
            break;
        spawns.push_back(*farthest);
        places.erase(farthest);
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
        ship->ResetPose(OpenNear(at), turned ? FacingFrom(at) : ship->Orientation());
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

/// Toward the arena's middle, but rather into the open than at a wall.
Quat NetGame::FacingFrom(Vec3 at) const
{
    constexpr float Sight = 60;
    Vec3 inward{-at.x, 0, -at.z};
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
