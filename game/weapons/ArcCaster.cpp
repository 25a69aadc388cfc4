/*
 * Fires a chain of lightning while the trigger is held and draws the arcs of other pilots. Each
 * frame of Hold runs two clocks: Strike picks the drones afresh, hurts them and reports the shot,
 * while Reshape redraws the arc more often, through the drones that the last strike left in the
 * chain. Release ends the sound, the picture and the chain. A remote arc skips all that:
 * ShowRemote draws the points it is given with the same line and light, and HideWhenStale has to
 * be called regularly to take them away again.
 */
#include "game/weapons/ArcCaster.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/LineRenderer.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/blast/WeaponPalette.h"
#include "game/common/Sane.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/FxSystem.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/fx/LightningPath.h"
#include "game/weapons/Shot.h"

namespace Korvane::Weapons {

using Gameplay::VoxelDroneAI;

namespace {

constexpr float FreeReach = 9.6f; // metres of an arc that finds no drone

Vec3 WithinReach(Vec3 muzzle, Vec3 aimPoint)
{
    const Vec3 way = aimPoint - muzzle;
    // An aim point 5 m away is kept; one 20 m away is pulled in to 9.6 m along the same line.
    return glm::length(way) > FreeReach ? muzzle + Normalised(way) * FreeReach : aimPoint;
}

} // namespace

ArcCaster& ArcCaster::Create(SceneObject& parent)
{
    constexpr Color Aura{0.16f, 0.7f, 1, 1};
    SceneObject& object = SceneObject::Create("Arc Caster", parent);
    auto& caster = object.Add<ArcCaster>();

    auto& line = SceneObject::Create("Arc", object).Add<LineRenderer>();
    line.material = FX::KorvaneMaterials::OwnFire(FX::KorvaneMaterials::Beam(Aura, 9, 2, 0.4f));
    line.width = 0.15f;
    line.widths = Curve::Linear({{0, 0.2f}, {0.2f, 1}, {1, 0.85f}});
    line.SetEnabled(false);
    caster.line = line;

    caster.tip = SceneObject::Create("Arc Light", object).Add<PointLight>(WeaponPalette::Light, 0, 9);
    caster.tip->SetEnabled(false);

    auto& hum = object.Add<AudioSource>();
    hum.loop = true;
    hum.inRoom = false;
    caster.hum = hum;
    return caster;
}

// ---- Whom it reaches ------------------------------------------------------------------------------------------------

void ArcCaster::FindChain(Vec3 origin, Vec3 aim, Chain& result)
{
    // A greedy search: the first drone is the one nearest the aim by angle, each further one the
    // nearest to the drone before it. The result stays empty when the first search finds none.
    result.clear();
    VoxelDroneAI* next = nullptr;
    // Serves as the limit and as the best so far, so a drone outside the cone can't win.
    float best = AimCone;
    for (const Ref<VoxelDroneAI>& drone : VoxelDroneAI::Active) {
        if (!drone)
            continue;
        const Vec3 way = drone->Center() - origin;
        const float angle = Angle(aim, way);
        // Range counts to the drone's surface: with a centre 17 m off and a body radius of 1.5 m
        // it is 15.5 m away and within the 16 m.
        if (glm::length(way) - drone->bodyRadius <= Range && angle < best && Blast::ClearLine(origin, *drone)) {
            next = drone.Get();
            best = angle;
        }
    }
    while (next) {
        const VoxelDroneAI* from = next;
        result.push_back(next);
        next = nullptr;
        // From here on the measure is metres, no longer degrees, and it starts anew for each leap.
        best = JumpRange;
        if (result.size() == MaxTargets)
            break;
        for (const Ref<VoxelDroneAI>& drone : VoxelDroneAI::Active) {
            // A drone already in the chain is passed over, or the arc would leap back and forth
            // between two neighbours.
            if (!drone || std::ranges::find(result, drone) != result.end())
                continue;
            const float gap = glm::distance(from->Center(), drone->Center()) - drone->bodyRadius;
            if (gap < best && Blast::ClearLine(from->Center(), *drone, from)) {
                next = drone.Get();
                best = gap;
            }
        }
    }
}

// ---- Firing ---------------------------------------------------------------------------------------------------------

void ArcCaster::Hold(Vec3 muzzle, Vec3 aim, Vec3 aimPoint, Vec3 shooter)
{
    constexpr float ShapeSeconds = 0.035f;
    Hum();
    if (Time::Now() >= nextTick) {
        // Counted from now, so a long frame brings one strike and not several. Release leaves it
        // alone, so tapping the trigger strikes no faster than holding it.
        nextTick = Time::Now() + TickSeconds;
        Strike(muzzle, aim, aimPoint, shooter);
    }
    // Comes after the strike, which may have killed some, and before Reshape, which reads each
    // drone in the chain without checking it.
    std::erase_if(chain, [](const auto& drone) { return !drone || drone->Current() == VoxelDroneAI::State::Dead; });
    if (Time::Now() >= nextShape) {
        nextShape = Time::Now() + ShapeSeconds;
        Reshape(muzzle, aim, aimPoint);
    }
}

void ArcCaster::Hum()
{
    // Hold asks every frame, so a clip that isn't there yet is simply tried again in the next one.
    if (hum->IsPlaying())
        return;
    hum->clip = KorvaneAudio::Clip(SoundId::ArcLoop);
    hum->volume = KorvaneAudio::Volume(SoundId::ArcLoop);
    if (hum->clip)
        hum->Play();
}

void ArcCaster::Strike(Vec3 muzzle, Vec3 aim, Vec3 aimPoint, Vec3 shooter)
{
    FindChain(muzzle, aim, chain);
    ends.clear();
    {
        const OwnShot shot;
        Vec3 from = muzzle;
        for (size_t i = 0; i < chain.size(); ++i) { // a dying drone may take others along, or end the fire
            // A copy of the reference, and the size is read anew in each round, because the chain
            // can change while the drones are being hit.
            const Ref<VoxelDroneAI> drone = chain[i];
            if (!drone)
                continue;
            // Taken before the zap, since the drone may be gone after it; the next leap starts
            // from this point.
            const Vec3 centre = drone->Center();
            drone->Alert(shooter, true);
            Blast::Zap(drone->Object().Get<Voxels::VoxelWorld>(), from, centre, drone->bodyRadius, ZapRadius);
            ends.push_back(centre);
            from = centre;
        }
    }
    // Has to come before the fallback below, which fills the list. On a miss the drones are told
    // of the full aim point, while the match gets the shortened arc.
    const Vec3 last = ends.empty() ? aimPoint : ends.back();
    if (ends.empty())
        ends.push_back(WithinReach(muzzle, aimPoint));
    Fired(ArcShot{muzzle, aim, ends});
    VoxelDroneAI::NoticeShot(muzzle, last, shooter);
}

void ArcCaster::Release()
{
    hum->Stop();
    Hide();
    chain.clear();
}

// ---- How it looks ---------------------------------------------------------------------------------------------------

void ArcCaster::Reshape(Vec3 muzzle, Vec3 aim, Vec3 aimPoint)
{
    stops.clear();
    for (const Ref<VoxelDroneAI>& drone : chain)
        stops.push_back(drone->Center());
    if (stops.empty())
        stops.push_back(Crackle(muzzle, aim, aimPoint));
    Draw(muzzle, stops);
    // A new brightness with each new shape makes the light flicker along with the arc.
    tip->intensity = EffectRandom().Range(6.0f, 14.0f);
}

/// Where an arc ends that finds nothing: it wanders about the aim.
Vec3 ArcCaster::Crackle(Vec3 muzzle, Vec3 aim, Vec3 aimPoint)
{
    constexpr float Stray = 1.1f; // metres
    Random& dice = EffectRandom();
    // The stray holds for 0.06 to 0.14 seconds, longer than one shape lasts, so the end lingers
    // and then jumps while the arc itself keeps changing.
    if (Time::Now() >= nextLeap) {
        nextLeap = Time::Now() + dice.Range(0.06f, 0.14f);
        leap = dice.InUnitSphere() * Stray;
    }
    const Vec3 end = WithinReach(muzzle, aimPoint) + leap;
    if (dice.Chance(0.4f))
        FX::FxSystem::Sparks(end, -aim, {.count = 4, .color = WeaponPalette::Spark, .speed = {1, 5}});
    return end;
}

void ArcCaster::Draw(Vec3 muzzle, std::span<const Vec3> targets)
{
    // The path starts with the muzzle alone, so even without targets there is a last point for the
    // light below.
    line->points.assign(1, muzzle);
    // A list from another pilot may be longer than a chain can be; what exceeds MaxTargets is left
    // out.
    for (const Vec3 target : targets.first(std::min<size_t>(targets.size(), MaxTargets)))
        FX::LightningPath::Add(line->points, target);
    line->SetEnabled(true);
    tip->Pose().SetPosition(line->points.back());
    tip->SetEnabled(true);
}

void ArcCaster::Hide()
{
    line->SetEnabled(false);
    tip->SetEnabled(false);
}

void ArcCaster::ShowRemote(Vec3 muzzle, std::span<const Vec3> targets)
{
    constexpr float ShownSeconds = 0.16f; // a little longer than from one message to the next
    if (!IsSane(muzzle) || !std::ranges::all_of(targets, [](Vec3 at) { return IsSane(at); }))
        return; // a peer may send anything
    Draw(muzzle, targets);
    tip->intensity = 8;
    // Each message pushes the end back, so a steady stream of them shows an unbroken arc.
    hideAt = Time::Now() + ShownSeconds;
}

void ArcCaster::HideWhenStale()
{
    // Only ShowRemote sets the time, so an arc drawn by Hold is not hidden here.
    if (hideAt <= 0 || Time::Now() < hideAt)
        return;
    hideAt = 0;
    Hide();
}

} // namespace Korvane::Weapons
