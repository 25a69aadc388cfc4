#include "game/halls/HallCore.h"

#include "engine/core/SceneObject.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/enemies/BlastHarm.h"
#include "game/facility/SpaceShape.h"
#include "game/fx/FxSystem.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/power/PowerShock.h"
#include "game/run/LevelScars.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using Voxels::VoxelWorld;
namespace Blast = Weapons::Blast;

HallCore& HallCore::Create(SceneObject& root, VoxelWorld& shell, const FacilityBox& hall)
{
    auto& core = root.Add<HallCore>();
    core.shell = shell;
    core.isDrum = hall.Style() == BoxStyle::HallDrum;
    const float height = hall.Size().y;
    float middle = 0;
    switch (hall.Style()) {
    case BoxStyle::HallDrum: core.radius = HallMeasures(hall).drum, middle = height / 2, core.top = height; break;
    case BoxStyle::HallPump: core.radius = 6.5f, middle = 8, core.top = 17; break;
    case BoxStyle::HallFusion: core.radius = 10.6f, middle = 11, core.top = 18; break;
    default: core.radius = 6.5f, middle = 9.5f, core.top = 17; break;
    }
    core.bottom = hall.min.y;
    core.top += core.bottom;
    core.heart = hall.Center();
    core.heart.y = core.bottom + middle;
    VoxelWorld::Carving.Add(core, [&core](VoxelWorld& world, const Voxels::Carve& carve) { core.OnCarving(world, carve); });
    return core;
}

bool HallCore::Touches(Vec3 p, float reach) const
{
    return bottom - reach <= p.y && p.y <= top + reach && glm::distance(Vec2{p.x, p.z}, Vec2{heart.x, heart.z}) <= radius + reach;
}

void HallCore::OnCarving(const VoxelWorld& world, const Voxels::Carve& carve)
{
    if (!shell)
        return VoxelWorld::Carving.Remove(*this);
    if (spent || shell != &world)
        return;
    const Vec3 hit = Touches(carve.to, carve.radius) ? carve.to : carve.from;
    if (!Touches(hit, carve.radius))
        return;
    damage += carve.radius * carve.radius;
    if (damage >= Toughness)
        Blow(hit);
}

void HallCore::Blow(Vec3 at)
{
    constexpr float BelowSurface = 3, Apart = 6;
    spent = true;
    SetEnabled(false);
    Vec3 aside{at.x - heart.x, 0, at.z - heart.z};
    aside = Normalised(aside) * std::min(glm::length(aside), std::max(radius - BelowSurface, 0.0f));
    const Vec3 first{heart.x + aside.x, std::clamp(at.y, bottom + BelowSurface, top - BelowSurface), heart.z + aside.z};
    const Vec3 second = !isDrum ? heart : first + Up * (first.y + Apart > top - 2 ? -Apart : Apart);

    shell->FreeSolidAxis();
    if (!Gameplay::LevelScars::IsReplaying())
        return Run(Explode(first, second));
    for (const Vec3 crater : {first, second}) // an old wound: no sound, no effects, no shaking
        shell->CarveSphere(crater, Blast::CanisterRadius, {.cold = true});
}

/// Two craters of 6 m and all that they throw about are too much for one frame; a step in each looks like one blast.
Routine HallCore::Explode(Vec3 first, Vec3 second)
{
    Burst(first);
    Blast::Glare(first);
    KorvaneAudio::PlayAt(SoundId::CanisterBlast, first);
    Blast::Shake(first, 80, 2.6f);
    co_await NextFrame();
    Strike(first);
    Gameplay::ElectricalArcHazard::FromWreck(first, Down, 10, 24);
    PowerShock(first, 1);
    co_await NextFrame();
    Burst(second);
    KorvaneAudio::PlayAt(SoundId::CanisterBlast, second);
    co_await NextFrame();
    Strike(second);
}

void HallCore::Burst(Vec3 at) const
{
    constexpr Color Fire{1, 0.52f, 0.12f, 1};
    FX::FxSystem::Explosion(at, 3.2f, Fire);
    FX::FxSystem::Explosion(at + Down * 1.8f, 3.2f, Fire);
    FX::FxSystem::Flash(at, {.color = Fire, .intensity = 120, .range = 25.2f, .seconds = 0.65f});
    FX::FxSystem::Sparks(at, Up, {.count = 90, .color = Fire, .speed = {5, 20}, .spread = 1.35f});
    // Props go up by themselves, not as part of the crater.
    Blast::Canister(at, Blast::CanisterRadius, 280, {.skipVolatileProps = true});
}

void HallCore::Strike(Vec3 at) const
{
    Blast::Impulse(at, 3.8f * Blast::CanisterRadius, Blast::CanisterImpulse);
    Gameplay::HurtDrones(at, &Object(), Blast::CanisterKillRadius, Blast::CanisterDamageRadius);
    Blast::HurtPilot(at, &Object(), Blast::CanisterKillRadius, Blast::CanisterDamageRadius, Blast::CanisterShipDamage);
}

} // namespace Korvane::Facility
