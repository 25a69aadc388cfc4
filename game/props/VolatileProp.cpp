#include "game/props/VolatileProp.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/collapse/Wreckage.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Notices.h"
#include "game/enemies/BlastHarm.h"
#include "game/fx/FxSystem.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/power/PowerShock.h"
#include "game/props/FacilityProps.h"
#include "game/run/LevelScars.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using Voxels::VoxelWorld;
namespace Blast = Weapons::Blast;

struct VolatileProp::Charge {
    float scale, crater, impulse; ///< of the visible blast; of the crater, in metres; of the push, in metres a second
    float killRadius, damageRadius, shipDamage;
    SoundId sound;
    const char* callout;
};

const VolatileProp::Charge* VolatileProp::ChargeOf(PropKind kind)
{
    static constexpr Charge Drum{2.8f, 5.2f, 56, 10, 20, 75, SoundId::CanisterBlast, "ENGINE DRUM DESTROYED"},
        Silo{2.4f, 6, 48, 9, 18, 65, SoundId::CanisterBlast, "FUEL SILO DESTROYED"},
        Pedestal{2.1f, 3.2f, 20, 8, 16, 55, SoundId::CrystalShatter, "PEDESTAL DESTROYED"};
    switch (kind) {
    case PropKind::EngineDrum: return &Drum;
    case PropKind::FuelTank: return &Silo;
    case PropKind::EnergyPedestal: return &Pedestal;
    default: return nullptr;
    }
}

void VolatileProp::Arm(VoxelWorld& body, const PropSpec& prop, Light* glow)
{
    if (const Charge* charge = ChargeOf(prop.kind))
        Arm(body, prop, glow, *charge);
}

void VolatileProp::ArmCanister(VoxelWorld& body)
{
    static constexpr Charge Canister{1.8f, 4.5f, 40, 7, 14, 50, SoundId::CanisterBlast, "FUEL CANISTER DESTROYED"};
    Arm(body, {.kind = PropKind::FuelTank}, nullptr, Canister);
}

void VolatileProp::Arm(VoxelWorld& body, const PropSpec& prop, Light* glow, const Charge& charge)
{
    auto& made = body.Object().Add<VolatileProp>();
    made.body = body;
    made.glow = glow;
    made.kind = prop.kind;
    made.charge = &charge;
    made.color = FacilityProps::GlowColor(prop);
    body.IsVolatileProp = true;
    body.CoreDestroyed.Add([&made](VoxelWorld&, Vec3 core) { made.Explode(core); }); // they live and die together
    All.push_back(made);
}

float VolatileProp::KillRadius() const { return charge->killRadius; }

void VolatileProp::Detonate()
{
    if (!spent && body)
        body->BreakCore(body->WorldBounds().Centre());
}

namespace {

/// Structures around that come down in stages lose a bite each: often enough to bring them down.
void KnockDownNearbyStructures(Vec3 centre, float radius)
{
    constexpr float Bite = 3.2f;
    std::vector<Collider*> found;
    Physics::OverlapAll(centre, radius, found, KorvaneLayers::StructureMask);
    std::vector<Ref<VoxelWorld>> structures;
    for (Collider* collider : found)
        if (auto* world = collider->Object().GetInParents<VoxelWorld>(); world && world->IsInitialized() &&
                                                                         world->CollapsesInStages && !world->IsDynamicBody() &&
                                                                         std::ranges::find(structures, world) == structures.end())
            structures.push_back(world);
    for (const Ref<VoxelWorld>& world : structures)
        if (world)
            world->CarveSphere(world->WorldBounds().Nearest(centre), Bite, {.hardnessCap = 1});
}

} // namespace

void VolatileProp::Explode(Vec3 core)
{
    constexpr int DebrisBudget = 80;
    constexpr float LeastShove = 11, ArcReach = 8, PowerShake = 0.9f;
    if (spent)
        return;
    spent = true;
    if (glow) {
        PropFillLightCuller::Unregister(*glow);
        glow->SetEnabled(false);
    }
    if (Gameplay::LevelScars::IsReplaying()) {
        body->RemoveCells(Gameplay::Wreckage::Solid(*body));
        return;
    }
    Gameplay::LevelScars::NoteCleared(*body);
    Show(core);
    const Voxels::CarveRules rules{.skipVolatileProps = true}; // each prop that blows up needs a shot of its own
    if (IsCanister())
        Blast::Canister(core, charge->crater, DebrisBudget, rules);
    else
        Blast::Detonate(core, Up, charge->crater, DebrisBudget, rules);
    Blast::Impulse(core, 3.8f * charge->crater, charge->impulse);
    KnockDownNearbyStructures(core, std::max(2.5f * charge->crater, LeastShove));
    Gameplay::HurtDrones(core, &Object(), charge->killRadius, charge->damageRadius);
    Blast::HurtPilot(core, &Object(), charge->killRadius, charge->damageRadius, charge->shipDamage);
    Notices::Post(charge->callout, color);
    Break(core);
    Gameplay::ElectricalArcHazard::FromWreck(core, IsCanister() ? Down : Pose().Rotation() * Down, IsCanister() ? 10 : 3,
                                             ArcReach);
    PowerShock(core, PowerShake);
    KorvaneAudio::PlayAt(charge->sound, core);
    Blast::Shake(core, IsCanister() ? 60 : 38, IsCanister() ? 1.8f : 1);
}

void VolatileProp::Show(Vec3 core) const
{
    constexpr float Below = 1.8f; // a canister's fire fills the room below it too
    FX::FxSystem::Explosion(core, charge->scale, color);
    if (IsCanister()) {
        FX::FxSystem::Explosion(core + Below * Down, charge->scale, color);
        Blast::Glare(core);
    }
    FX::FxSystem::Flash(
        core, {.color = color, .intensity = 39 * charge->scale, .range = 1.4f * charge->damageRadius, .seconds = 0.65f});
    FX::FxSystem::Sparks(core, Up, {.count = 90, .color = color, .speed = {5, 20}, .spread = 1.35f});
}

} // namespace Korvane::Facility
