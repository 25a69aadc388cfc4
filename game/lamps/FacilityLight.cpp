/*
 * Follows the glowing cells around an anchor and drives one light by their state. Bind collects
 * the cells, and Update recounts them at short intervals, dimming the light for losses under one
 * name and for power trouble under another, so that neither overwrites the other. Too many losses
 * or a ShortOut lead through Die and GoDark to Sputter, which takes over Update until the
 * component switches itself off.
 */
#include "game/lamps/FacilityLight.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/LevelInfo.h"
#include "game/fx/FxSystem.h"
#include "game/lamps/DeadLampSparks.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/power/PowerCurves.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using Voxels::VoxelType;
using Voxels::VoxelWorld;

namespace {

constexpr std::string_view Health = "fixture", Power = "power"; ///< under these names it dims its lamp
constexpr Color SparkColor{0.8f, 0.9f, 1, 1};

bool IsEmergency(VoxelType type) { return type == VoxelType::EmergencyLamp || type == VoxelType::FaultyLamp; }

} // namespace

bool FacilityLight::IsEmissiveFixture(VoxelType type)
{
    // The strongest channel decides, so a pure blue emission of 0.3 passes although its average is
    // only 0.1. Lost() uses the same test, so a cell counts as lost when it is removed and also
    // when it is repainted to something too dim.
    constexpr float Least = 0.25f;
    if (type == VoxelType::Air || type == VoxelType::RootWhite || type == VoxelType::HazardLit)
        return false;
    const auto& light = VoxelWorld::Palette()[static_cast<size_t>(type)].emission;
    return std::max({light.x, light.y, light.z}) >= Least;
}

FacilityLight* FacilityLight::BindToWorld(Light* lamp, VoxelWorld* world, Vec3 worldAnchor, float radius)
{
    if (!lamp || !world)
        return nullptr;
    auto& light = lamp->Object().GetOrAdd<FacilityLight>();
    light.Bind(*world, worldAnchor, Vec3{radius});
    return &light;
}

void FacilityLight::Bind(VoxelWorld& shell, Vec3 worldAnchor, Vec3 searchHalfExtents)
{
    world = shell;
    anchor = worldAnchor;
    // Without an initialised shell no cells are gathered; on a first binding killAt then stays at
    // INT_MAX and damage cannot end the lamp.
    if (shell.IsInitialized())
        FindCells(searchHalfExtents);
}

void FacilityLight::Started()
{
    lamp = Object().Get<Light>();
    // A start time of minus infinity makes Sputter() finish on its first call: the lamp goes out
    // with no flicker, sparks or sound.
    if (Lost() >= killAt) // shot out while it slept, or before the level was built again
        GoDark(-INFINITY);
    nextCheck = Time::Now() + EffectRandom().Range(0.0f, 0.25f); // spreads the checks of one level's lamps over several frames
}

void FacilityLight::FindCells(Vec3 halfExtents)
{
    cells.clear();
    // In a turned shell the lower world corner can have the higher voxel index, so the two are
    // sorted for the loops.
    const Int3 a = world->WorldToVoxel(anchor - halfExtents), b = world->WorldToVoxel(anchor + halfExtents),
               from = glm::min(a, b), to = glm::max(a, b);
    std::vector<Int3> emergency;
    for (int z = from.z; z <= to.z; ++z)
        for (int y = from.y; y <= to.y; ++y)
            for (int x = from.x; x <= to.x; ++x) {
                const VoxelType type = world->Get(x, y, z);
                faulty |= type == VoxelType::FaultyLamp;
                if (IsEmergency(type))
                    emergency.push_back({x, y, z});
                else if (IsEmissiveFixture(type))
                    cells.push_back({x, y, z});
            }
    // Or-ed in, so that a Pulse() requested before the binding is kept.
    pulses |= !emergency.empty();
    // On backup power with no emergency cell in reach the list ends up empty, Lost() stays 0 and
    // damage does not dim or kill the lamp.
    if (world->BackupPower || !emergency.empty()) // the ordinary ones have no current
        cells = std::move(emergency);
    // A quarter of the cells, rounded up, but at least two: 20 cells give 5, and 3 cells give 2.
    killAt = std::max(2, Ceil(0.25f * static_cast<float>(cells.size())));
}

void FacilityLight::Update()
{
    if (dying)
        return Sputter();
    if (Time::Now() >= blackoutAt)
        return ShortOut(0);
    // The test of surge keeps this running after a glitch has ended, until the power dimming is
    // back at 1.
    if (faulty || pulses || Glitching() || surge != 1)
        Flicker(Time::SinceSceneLoad(), Time::Now());
    if (Time::Now() >= nextCheck)
        CheckDamage();
}

int FacilityLight::Lost() const
{
    if (!world || !world->IsInitialized())
        return 0;
    return static_cast<int>(std::ranges::count_if(cells, [&](Int3 cell) { return !IsEmissiveFixture(world->Get(cell)); }));
}

void FacilityLight::CheckDamage()
{
    constexpr float CheckSeconds = 0.2f, Dimmest = 0.35f;
    nextCheck = Time::Now() + CheckSeconds;
    const int lost = Lost();
    if (lost >= killAt) {
        const Vec3 way = lamp ? lamp->Pose().Position() - anchor : Zero;
        Die(Normalised(way), 24);
        DeadLampSparks::Spawn(Object().Parent(), anchor, way);
    } else if (lost > 0 && lamp) {
        // With killAt 5 and 2 cells lost this gives 0.35 + 0.65 * 0.6 = 0.74; the dimming nears
        // 0.35 as the losses near killAt.
        lamp->Dim(Health, Dimmest + (1 - Dimmest) * Clamp01(1 - static_cast<float>(lost) / static_cast<float>(killAt)));
    }
}

void FacilityLight::Glitch(float from, uint32_t seed, bool blast, bool withSurge)
{
    glitchAt = from;
    glitchSeed = seed;
    glitchBlast = blast;
    glitchSurge = withSurge;
}

void FacilityLight::Flicker(float levelTime, float now)
{
    if (!lamp)
        return;
    float power = faulty ? PowerCurves::LampSurge(levelTime) : 1;
    if (pulses)
        power *= PowerCurves::LampPulse(levelTime);
    if (Glitching()) {
        const float t = now - glitchAt;
        power *= glitchBlast ? PowerCurves::Shock(t, glitchSeed) : PowerCurves::Dip(t, glitchSurge, glitchSeed);
        // Resetting the time ends Glitching(), after which PowerFluctuations::OnShock may again
        // give this light a shock of its own.
        if (t >= (glitchBlast ? PowerCurves::ShockSeconds : PowerCurves::DipLength(glitchSurge)))
            glitchAt = -1;
    }
    // Set only after the glitch has been handled, so a glitch still runs out while the alarm is
    // on.
    if (LevelInfo::Current().isEscaping)
        power = 1; // the alarm has the lamps now
    // surge remembers the last value sent, so the light is touched only when the power changes.
    if (power != surge)
        lamp->Dim(Power, surge = power);
}

void FacilityLight::ShortOut(float delaySeconds)
{
    constexpr float AtOnce = 0.01f;
    if (!world || dying || !IsEnabled())
        return;
    // A delayed call only notes the time; Update() calls again with 0 when it has come. A later
    // delayed call replaces the noted time.
    if (delaySeconds > AtOnce) {
        blackoutAt = Time::Now() + delaySeconds;
        return;
    }
    // Started() may not have run yet, and GoDark() needs the lamp to take it off the culler's
    // list.
    if (!lamp)
        lamp = Object().Get<Light>();
    const Vec3 way = lamp ? Normalised(lamp->Pose().Position() - anchor) : Zero;
    Die(way == Zero ? Down : way, 18);
}

void FacilityLight::Die(Vec3 sparkWay, int sparks)
{
    GoDark(Time::Now());
    FX::FxSystem::Sparks(anchor, sparkWay, {.count = sparks, .color = SparkColor, .speed = {2, 7}, .spread = 0.8f});
    KorvaneAudio::PlayAt(SoundId::FixtureOut, anchor);
}

void FacilityLight::GoDark(float since)
{
    dying = true;
    deathTime = since;
    if (lamp)
        PropFillLightCuller::Unregister(*lamp); // or it would be lit again
}

void FacilityLight::Sputter()
{
    constexpr float Seconds = 0.55f, OffShare = 0.45f;
    const bool over = Time::Now() >= deathTime + Seconds;
    // The dice fall anew each frame, which makes the stutter. After 0.55 seconds the lamp is off,
    // and disabling the component ends the updates.
    if (lamp)
        lamp->SetEnabled(!over && EffectRandom().Value() > OffShare);
    if (over)
        SetEnabled(false);
}

} // namespace Korvane::Facility
