#include "game/doors/MultiSlidingDoor.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/Eye.h"
#include "game/fx/FxSystem.h"
#include "game/lamps/DeadLampSparks.h"
#include "game/lamps/FacilityLight.h"
#include "game/pilot/PilotTarget.h"

#include <bit>

namespace Korvane::Facility {
namespace {

constexpr float JammedAt[] = {0.52f, 0.6f}; ///< how far open the leaves of a jammed door hang

/// Distance to the nearest thing that may come through: a craft or the missile that is steered, else the camera.
float Away(Vec3 door)
{
    const auto to = [&](const Component* viewer) { return viewer ? glm::distance(viewer->Pose().Position(), door) : INFINITY; };
    const auto* pilot = Gameplay::PilotTarget::Nearest(door);
    return std::min(to(Eye::guest.Get()), pilot ? to(pilot) : to(Camera::Main()));
}

uint32_t SeedOf(Vec3 place)
{
    const auto bits = [](float x) { return x == 0 ? 0 : std::bit_cast<int32_t>(x); };
    const int32_t mixed = bits(place.x) ^ static_cast<int32_t>(static_cast<uint32_t>(bits(place.y)) << 2) ^ bits(place.z) >> 2;
    return static_cast<uint32_t>(std::abs(static_cast<int64_t>(mixed))) | 1;
}

} // namespace

MultiSlidingDoor& MultiSlidingDoor::Create(SceneObject& parent, Vec3 center, int axis, float width, float height,
                                           Sandbox::SectorManager* sectorManager, Sandbox::SectorManager::Sector* targetSector,
                                           std::string doorLabel, Voxels::VoxelWorld* shell, bool jammed)
{
    if (doorLabel.empty())
        doorLabel = targetSector ? targetSector->name : "Hall";
    SceneObject& object = SceneObject::Create(fmt::format("{}SlidingDoor ({})", jammed ? "Jammed" : "Multi", doorLabel), parent);
    object.Pose().SetPose(center, axis == 0 ? AngleAxis(90, Up) : NoTurn);
    auto& door = object.Add<MultiSlidingDoor>();
    door.sectorManager = sectorManager;
    door.targetSector = targetSector;
    door.IsJammed = jammed;
    door.glitchSeed = SeedOf(center);

    const float leafWidth = std::max(width - 1.6f, 4.0f) / 2, leafHeight = std::max(height - 1.2f, 4.0f);
    for (int i = 0; i < 2; ++i) {
        const float way = i == 0 ? -1.0f : 1.0f;
        Side& side = door.sides[i];
        side.leaf = SciFiDoorMesh::CreateStyleALeaf(object, i == 0 ? "StyleA Leaf Left" : "StyleA Leaf Right", leafWidth,
                                                    leafHeight, i == 1, jammed);
        side.closed = {way * leafWidth / 2, -0.15f, 0};
        side.open = side.closed + Vec3{way * 0.94f * leafWidth, 0, 0};
        side.Place(jammed ? JammedAt[i] : 0);
    }
    door.headerFixture =
        SciFiDoorMesh::AddHeaderWashLight(object, shell, center, height, axis, jammed).Object().Get<FacilityLight>();
    if (jammed) {
        door.nextTwitchTime = std::abs(std::sin(0.37f * center.x + 0.71f * center.z + 0.19f * center.y)) * 1.3f + 0.5f;
        door.sparkPos = object.Pose().PointToWorld({-0.18f * leafWidth, 0.42f * leafHeight, 0});
        DeadLampSparks::Spawn(&object, door.sparkPos, Down);
    }
    return door;
}

void MultiSlidingDoor::OpenNear(Vec3 pos, float radius)
{
    constexpr float Seconds = 1; // the juggernaut renews this while it passes through
    for (const auto& door : All)
        if (door && glm::distance(door->Pose().Position(), pos) <= radius)
            door->forcedUntil = Time::Now() + Seconds;
}

void MultiSlidingDoor::WakeSector()
{
    if (!sectorWoken && sectorManager && targetSector)
        sectorManager->WakeSector(targetSector);
    sectorWoken = true;
}

void MultiSlidingDoor::Update()
{
    if (IsJammed)
        return Twitch();
    constexpr float ClosesBeyond = 8;
    const float distance = Away(Pose().Position());
    if (!targetOpen && distance <= triggerRadius) {
        targetOpen = true;
        WakeSector();
        KorvaneAudio::PlayAt(SoundId::DoorOpen, Pose().Position(), 0.85f);
    } else if (targetOpen && autoClose && distance > triggerRadius + ClosesBeyond) {
        targetOpen = false;
    }
    Slide();
}

void MultiSlidingDoor::Slide()
{
    constexpr float FreeAt = 0.35f; // share at which a craft fits through
    const bool open = targetOpen || Time::Now() < forcedUntil;
    const float progress = MoveToward(openProgress, open ? 1 : 0, Time::Delta() / std::max(openDuration, 0.1f));
    if (progress == openProgress)
        return;
    openProgress = progress;
    const float share = Smooth(progress);
    for (Side& side : sides) {
        side.Place(share);
        side.leaf.blocker->SetEnabled(share < FreeAt);
    }
}

void MultiSlidingDoor::Twitch()
{
    constexpr float WakesWithin = 26, SparksWithin = 32;
    const Camera* eye = Camera::Main();
    const float away = eye ? glm::distance(eye->Pose().Position(), Pose().Position()) : INFINITY, now = Time::Now();
    if (away < WakesWithin)
        WakeSector();
    if (now >= nextTwitchTime) {
        Random& dice = EffectRandom();
        nextTwitchTime = now + dice.Range(0.65f, 2.35f);
        twitchEndTime = now + dice.Range(0.12f, 0.24f);
        twitchAmp = dice.Range(-0.07f, 0.08f);
        glitchSeed = glitchSeed * 1664525 + 1013904223;
        if (headerFixture)
            headerFixture->Glitch(now, glitchSeed, false, glitchSeed % 4 == 0);
        if (away < SparksWithin) {
            const int sparks = dice.Range(5, 11);
            FX::FxSystem::Sparks(sparkPos, Down + 0.45f * dice.InUnitSphere(),
                                 {.count = sparks, .color = {0.65f, 0.86f, 1, 1}, .speed = {1.4f, 6}, .spread = 0.75f});
        }
    }
    const float twitch = now < twitchEndTime ? std::sin(65 * (now - twitchEndTime)) * twitchAmp : 0;
    sides[0].Place(Clamp01(JammedAt[0] + twitch));
    sides[1].Place(Clamp01(JammedAt[1] - 0.7f * twitch));
}

} // namespace Korvane::Facility
