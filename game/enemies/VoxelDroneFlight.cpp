#include "engine/core/Angles.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/MovingBody.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/voxels/VoxelWorld.h"

// How a drone moves: where its state and style want it to be, and how it gets there past walls and its like. There are no
// paths, only what it feels around it.
namespace Korvane::Gameplay {

namespace {

constexpr float StrollSpeed = 1.4f, TuckInSpeed = 1.2f; // metres a second
constexpr float CalmPatrolRadius = 1.8f;                // until the first alert
constexpr float ProtectWithin = 20;
constexpr float LookAhead = 1.2f, LeastFeeler = 2.6f; // metres

Vec3 ClampLength(Vec3 v, float most)
{
    const float length = glm::length(v);
    return length > most ? v * (most / length) : v;
}

bool IsLonger(Vec3 v, float squaredLength) { return glm::dot(v, v) > squaredLength; }

/// A place to fight from: so many degrees round the pilot from `back`, so far off, so much higher.
Vec3 Station(Vec3 pilot, Vec3 back, float degrees, float distance, float height)
{
    return pilot + AngleAxis(degrees, Up) * back * distance + Up * height;
}

} // namespace

// ---- Where it wants to go -------------------------------------------------------------------------------------------

VoxelDroneAI::Course VoxelDroneAI::PatrolCourse(Vec3 c)
{
    const Vec3 front = -Pose().Forward();
    Vec3 way;
    if (hasRoute) {
        way = ClampLength(routeTarget - c, maxSpeed);
    } else if (guardOrbit) {
        way = OrbitDesired(c, 1);
    } else {
        if (Time::Now() > nextPatrol || !IsLonger(patrolTarget - c, 0.5f)) {
            const float reach = everAlerted ? patrolRadius : std::min(patrolRadius, CalmPatrolRadius);
            patrolTarget = home + EffectRandom().InUnitSphere() * reach;
            nextPatrol = Time::Now() + EffectRandom().Range(3.0f, 6.0f);
        }
        way = ClampLength(patrolTarget - c, StrollSpeed);
        if (!IsLonger(way, 0.05f) && IsLonger(home - c, 0.05f))
            return {way, home - c};
    }
    return {way, IsLonger(way, 0.05f) ? way : front};
}

VoxelDroneAI::Course VoxelDroneAI::HoldCourse(Vec3 c, const Threat& threat)
{
    if (guardOrbit) {
        const Vec3 way = OrbitDesired(c, 1);
        return {way, IsLonger(way, 0.05f) ? way : -Pose().Forward()};
    }
    return {ClampLength((home - c) * 1.5f, TuckInSpeed),
            threat.seen && threat.distance < detectRange ? threat.way : ambushLookDir};
}

VoxelDroneAI::Course VoxelDroneAI::SearchCourse(Vec3 c)
{
    const Vec3 look = lastKnown - c;
    if (guardOrbit)
        return {OrbitDesired(c, 1.2f), look};
    if (hasRoute)
        return {ClampLength(routeTarget - c, maxSpeed), look};
    return {ClampLength(look, std::max(0.95f * maxSpeed, 4.0f)), look};
}

VoxelDroneAI::Course VoxelDroneAI::CombatCourse(Vec3 c, const Threat& threat)
{
    Heading to{threat.distance > 0.01f ? threat.way / threat.distance : Pose().Forward()};
    to.side = glm::cross(to.dir, Up);
    if (glm::length(to.side) < 0.1f)
        to.side = glm::cross(to.dir, Right);
    to.side = Normalised(to.side);
    to.above = glm::cross(to.side, to.dir);

    Vec3 way = guardOrbit ? OrbitDesired(c, 1.6f) + to.above * (1.5f * std::sin(0.63f * strafePhase + 1.3f))
                          : CombatVelocity(c, threat, to);
    if (!guardOrbit && hasProtectPoint && glm::distance(c, protectPoint) > ProtectWithin)
        way += (ClampLength(protectPoint - c, maxSpeed) - way) * 0.3f;

    if (threat.seen)
        UpdateWeapons(c, to.dir, threat);
    return {way, threat.seen ? threat.way : lastKnown - c};
}

/// Swings aside and up and down, each so many metres a second and so fast.
Vec3 VoxelDroneAI::Weave(const Heading& to, Vec2 aside, Vec2 up, float upPhase) const
{
    return (to.side * (aside.x * std::sin(aside.y * strafePhase)) + to.above * (up.x * std::sin(up.y * strafePhase + upPhase))) *
           strafeScale;
}

Vec3 VoxelDroneAI::CombatVelocity(Vec3 c, const Threat& threat, const Heading& to) const
{
    const Vec3 flat{-to.dir.x, 0, -to.dir.z}, back = Normalised(IsLonger(flat, 0.01f) ? flat : to.side);
    const auto station = [&](float degrees, float distance, float height) {
        return Station(threat.at, back, flankSign * degrees, distance, flankElev * preferredDistance * height) - c;
    };
    switch (style) {
    case CombatStyle::Aggressive: {
        const float lunge = burstLeft > 0 ? 1.5f : 0;
        return station(24, std::max(bodyRadius + 4.2f, 0.62f * preferredDistance) - lunge, 0.25f) * 1.15f +
               Weave(to, {2.4f, 1.25f}, {1.4f, 0.85f}, 1.1f);
    }
    case CombatStyle::Juggernaut:
        return station(34, std::max(bodyRadius + 6, 0.88f * preferredDistance), 0.25f) * 0.85f +
               Weave(to, {2.6f, 0.55f}, {1.4f, 0.4f}, 0.8f);
    case CombatStyle::Ambush: {
        if (burstLeft > 0 || nextShot - Time::Now() <= 0.3f)
            return station(flankAngle, std::max(bodyRadius + 4.5f, 0.8f * preferredDistance), 0.35f) * 1.25f +
                   Weave(to, {2.2f, 0.9f}, {0, 0}, 0);
        const Vec3 aside = station(75, preferredDistance + 3, 0); // between bursts it drifts back toward cover
        return aside + ((home - c) * 1.15f - aside) * 0.72f + FindSideCover(c, to.side) * 3.2f;
    }
    case CombatStyle::Sneaky: break;
    }
    return SneakyVelocity(c, threat, to);
}

/// Circles to the pilot's back, slips aside when he aims at it, and withdraws between bursts or when it is hurt and alone.
Vec3 VoxelDroneAI::SneakyVelocity(Vec3 c, const Threat& threat, const Heading& to) const
{
    const bool hurt = static_cast<float>(hull->SolidCount) < 0.85f * static_cast<float>(initialSolid);
    const bool retreats = (burstLeft == 0 && nextShot - Time::Now() > 0.25f) || (hurt && !HasPackWithin(c, 36));
    const Vec3 aim = player->Pose().Forward(), flat{aim.x, 0, aim.z};
    const Vec3 ahead = Normalised(IsLonger(flat, 0.01f) ? flat : Vec3{-to.dir.x, 0, -to.dir.z});
    const Vec3 goal = Station(threat.at, ahead, flankSign * ((flankAngle - 60) * 0.45f + 128),
                              preferredDistance + (retreats ? 4.5f : 0.5f), flankElev * preferredDistance * 0.65f);
    Vec3 way = goal - c + Weave(to, {3.8f, 1}, {2.1f, 0.72f}, 1.3f);
    if (-glm::dot(to.dir, aim) > 0.8f)
        way += to.side * (flankSign * 6.2f) + to.above * (flankElev < 0 ? -3.2f : 3.2f);
    if (retreats)
        way += FindSideCover(c, to.side) * 4.5f + to.side * (flankSign * 4.2f);
    return way;
}

Vec3 VoxelDroneAI::OrbitDesired(Vec3 c, float speedScale)
{
    if (!orbitInit)
        orbitAngle = Atan2(c.z - guardCenter.z, c.x - guardCenter.x);
    orbitInit = true;
    orbitAngle += orbitSpeed * speedScale * Time::Delta();
    const float height = guardHeight + 2.5f * std::sin(0.35f * strafePhase);
    const Vec3 goal = guardCenter + Vec3{std::cos(orbitAngle) * guardRadius, height, std::sin(orbitAngle) * guardRadius};
    return ClampLength((goal - c) * 0.9f, maxSpeed);
}

bool VoxelDroneAI::HasPackWithin(Vec3 c, float radius) const
{
    return std::ranges::any_of(Active, [&](const Ref<VoxelDroneAI>& other) {
        return other && other != this && other->IsAlerted() && glm::distance(other->Center(), c) <= radius;
    });
}

// ---- How it gets there ----------------------------------------------------------------------------------------------

void VoxelDroneAI::Fly(Vec3 c, const Course& course, float distToPlayer)
{
    const float dt = Time::Delta();
    velocity = MoveToward(velocity, ClampLength(Avoid(c, course.velocity, distToPlayer), maxSpeed), dt * acceleration);
    const Vec3 next = ClampMoveAgainstWalls(c, c + velocity * dt);
    const Quat turn =
        IsLonger(course.look, 0.01f) ? RotateToward(Pose().Rotation(), LookAlong(course.look), dt * turnRate) : Pose().Rotation();
    Pose().SetPose(next - turn * centerLocal, turn);
}

/// Eyes and guns are on the −z side.
Quat VoxelDroneAI::LookAlong(Vec3 look) const
{
    const Vec3 n = Normalised(look);
    const Quat steady = LookRotation(-n, std::abs(n.y) > 0.98f ? Pose().Up() : Up);
    const bool holdsStill = state == State::Patrol && style == CombatStyle::Ambush && !ambushSprung;
    return holdsStill ? steady : steady * AngleAxis(4 * std::sin(0.8f * strafePhase), Forward);
}

Vec3 VoxelDroneAI::Avoid(Vec3 c, Vec3 desired, float distToPlayer)
{
    const float brake = glm::dot(velocity, velocity) / (2 * std::max(acceleration, 0.1f));
    const bool patrols = state == State::Patrol;
    if (fixedTick % (patrols || distToPlayer > 40 ? 4 : 2) == 0)
        cachedLookAvoid = AvoidWallAhead(c, desired, brake);
    if (fixedTick % (patrols || distToPlayer > 32 ? 8 : 4) == 0)
        cachedAvoidPush = PushFromSurroundings(c, brake);
    return desired + cachedLookAvoid + cachedAvoidPush;
}

/// Turns the way along the wall that is in it.
Vec3 VoxelDroneAI::AvoidWallAhead(Vec3 c, Vec3 desired, float brake) const
{
    const float speed = glm::length(desired);
    if (speed <= 0.05f)
        return Zero;
    const float reach = std::max(brake, 0.7f * speed) + LookAhead;
    const Hit wall = Physics::SphereCast(c, bodyRadius, desired, reach, Walls());
    return wall ? wall.normal * ((1 - wall.distance / reach) * 2.5f - glm::dot(desired, wall.normal)) : Zero;
}

Vec3 VoxelDroneAI::PushFromSurroundings(Vec3 c, float brake) const
{
    const float reach = std::max(brake + bodyRadius + 0.5f, LeastFeeler);
    const QueryFilter walls = Walls();
    Vec3 push{0};
    for (const Vec3 feeler : {Up, Down, Left, Right, Forward, Back})
        if (const Hit wall = Physics::Ray(c, feeler, reach, walls))
            push -= feeler * ((reach - wall.distance) * 1.6f);

    for (const Ref<VoxelDroneAI>& other : Active) {
        if (!other || other == this || other->state == State::Dead)
            continue;
        const Vec3 away = c - other->Center();
        const float room = (bodyRadius + other->bodyRadius) * 1.15f, distance = glm::length(away);
        if (distance < room)
            push += (distance > 0.01f ? away / distance : Up) * ((room - distance) * 3.5f);
    }
    return push + Depenetrate(c);
}

Vec3 VoxelDroneAI::Depenetrate(Vec3 c) const
{
    static std::vector<Collider*> around;
    const float radius = 0.85f * bodyRadius;
    Physics::OverlapAll(c, radius, around, Walls());
    Vec3 push{0}, out;
    for (const Collider* wall : around)
        if (const float depth = Physics::Penetration(c, radius, *wall, out); depth > 0)
            push += out * (depth * 8 + 1);
    return push;
}

/// Where a step really ends: before the wall, or slid along it. A drone that would end inside something solid goes back to
/// where it was last seen in the open.
Vec3 VoxelDroneAI::ClampMoveAgainstWalls(Vec3 from, Vec3 to)
{
    const Vec3 move = to - from;
    const float length = glm::length(move);
    if (length < 1e-5f)
        return to;
    const float radius = glm::clamp(0.52f * bodyRadius, 0.32f, 1.15f);
    const QueryFilter walls = Walls(true);
    Hit wall = Physics::SphereCast(from, radius, move, length, walls);
    if (!wall)
        wall = Physics::Ray(from, move, length + 0.5f * radius, walls);
    if (wall) {
        const Vec3 part = move * (std::clamp(wall.distance - 0.06f, 0.0f, length) / length);
        Vec3 rest = ProjectOnPlane(move - part, wall.normal);
        velocity = ProjectOnPlane(velocity, wall.normal);
        to = from + part;
        if (const float left = glm::length(rest); left > 1e-4f) {
            if (const Hit next = Physics::SphereCast(to, 0.85f * radius, rest, left, walls))
                rest *= std::max(0.0f, next.distance - 0.05f) / left;
            to += rest;
        }
    } else if (fixedTick % 8 != 0) {
        return to;
    }
    if (!Physics::Overlaps(to, 0.15f, Walls())) // what sleeps with its room is in nobody's way
        return to;
    velocity = Zero;
    return lastValidAir;
}

void VoxelDroneAI::Teleport(Vec3 center)
{
    const Quat turn = Pose().Rotation();
    if (body)
        body->ResetPose(center - turn * centerLocal, turn);
    else
        Pose().SetPosition(center - turn * centerLocal);
    lastValidAir = home = patrolTarget = center;
    velocity = Zero;
}

} // namespace Korvane::Gameplay
