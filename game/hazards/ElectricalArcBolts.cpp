#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "game/blast/IBlastTarget.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/LightningPath.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/pilot/PlayerVitals.h"

// Where an arc sits, and where its bolts leap.
namespace Korvane::Gameplay {
namespace {

constexpr float ReshapeSeconds = 0.045f;
constexpr float SeatLift = 0.15f; // off the surface, so that it sees the room
constexpr float ShortestLeap = 2.2f;

const Curve FreeWidth = Curve::Linear({{0, 0.45f}, {0.5f, 0.32f}, {1, 0.2f}});
const Curve ShipWidth = Curve::Linear({{0, 0.45f}, {0.5f, 0.22f}, {1, 0.05f}}); // a fine point: it is close to the eye

} // namespace

Vec3 ElectricalArcHazard::Root() const { return seated ? root : Pose().Position(); }

float ElectricalArcHazard::BoltLength() const
{
    const auto& points = bolt->points;
    return points.size() < 2 ? 0 : glm::distance(points.front(), points.back());
}

void ElectricalArcHazard::SeatOn(Vec3 toward, float reach)
{
    seatFrom = Pose().Position();
    seatToward = Normalised(toward);
    seatReach = reach;
    Seat();
}

/// Looks again and again, since the surface may be shot away.
void ElectricalArcHazard::Seat()
{
    const Hit wall = seatReach > 0 ? Physics::Ray(seatFrom, seatToward, seatReach, KorvaneLayers::WallMask) : Hit{};
    if (!wall)
        return;
    seated = true;
    root = wall.point;
    Pose().SetPosition(root - seatToward * SeatLift);
    coreOrb->Pose().SetPosition(root);
}

LineRenderer& ElectricalArcHazard::AddBolt(const std::string& name)
{
    auto& line = SceneObject::Create(name, Object()).Add<LineRenderer>();
    line.material = boltMat;
    line.width = 1;
    line.widths = FreeWidth;
    line.roundCaps = true;
    return line;
}

void ElectricalArcHazard::UpdateBolts(float strength)
{
    for (const Lash& lash : lashes)
        lash.line->width = 1.25f * strength * size;
    bolt->SetEnabled(!isJoinSecondary);
    bolt->width = joinedPartner ? 1.6f * size : 1;
    bolt->startColor = bolt->endColor = Color(Vec3{std::min(strength / 0.4f, 1.0f)}, 1); // it dies down with the rest
    if (elapsed >= nextShape) {
        nextShape = elapsed + ReshapeSeconds;
        Reshape();
    }
}

void ElectricalArcHazard::Reshape()
{
    Seat();
    for (Lash& lash : lashes) {
        if (elapsed >= lash.nextLeap) {
            lash.nextLeap = elapsed + EffectRandom().Range(0.1f, 0.25f);
            lash.end = LeapPoint(BigReach * size, lash.side);
        }
        Draw(*lash.line, lash.end);
    }
    Aim();
    Draw(*bolt, end);
}

/// Aims at the partner, at the drone that it kills, or at the nearest target; else anywhere.
void ElectricalArcHazard::Aim()
{
    bolt->widths = FreeWidth;
    if (joinedPartner) {
        end = joinedPartner->Root();
        return;
    }
    if (elapsed < strikeUntil) {
        end = snapTarget;
        return;
    }
    const auto drones = DronesWithin(ShockRadius * size);
    const Vec3 here = Pose().Position();
    const float toPilot = DistanceToPilot();
    if (toPilot < (drones.empty() ? INFINITY : glm::distance(drones.front()->Center(), here))) {
        const Transform& craft = ship->Pose();
        bolt->widths = ShipWidth;
        end = craft.Position() + Normalised(here - craft.Position()) * 0.45f - craft.Up() * 0.12f;
    } else if (!drones.empty()) {
        end = drones.front()->Center();
    } else {
        if (elapsed >= nextLeap) {
            nextLeap = elapsed + EffectRandom().Range(0.08f, 0.2f);
            leap = LeapPoint(leapReach * size, Zero);
        }
        end = leap;
    }
}

/// Some surface around that is not too near, away from the one it sits on.
Vec3 ElectricalArcHazard::LeapPoint(float reach, Vec3 side) const
{
    constexpr int Tries = 16;
    const Vec3 away = seated ? -seatToward : Zero, from = Pose().Position() + away * 0.5f;
    const float shortest = std::min(0.4f * reach, ShortestLeap);
    const auto leaves = [&](Vec3 way) { return !seated || glm::dot(away, way) >= 0.08f; };
    Vec3 way{0};
    for (int i = 0; i < Tries; ++i) {
        way = Normalised(away * 0.6f + side * 1.2f + EffectRandom().OnUnitSphere());
        if (!leaves(way))
            continue;
        if (const Hit wall = Physics::Ray(from, way, reach, KorvaneLayers::StructureMask); wall && wall.distance >= shortest)
            return wall.point;
    }
    if (!leaves(way))
        way = Normalised(way + away * 1.5f);
    return from + way * EffectRandom().Range(0.45f * reach, 0.8f * reach);
}

void ElectricalArcHazard::Draw(LineRenderer& line, Vec3 to) const
{
    line.points.assign(1, Root());
    FX::LightningPath::Add(line.points, to);
}

} // namespace Korvane::Gameplay
