/*
 * Carries the segments from their last moment of hanging to the rubble they leave. Step calls
 * HangSegment, ReleaseSegment or FallSegment for a segment according to its ages, and FallSegment
 * ends in LandSegment. Landing hides the segment, throws small cubes at once and queues the larger
 * pieces, which are copied from the segment's world. Therefore that world, and the slice itself,
 * are discarded only by a last entry in the same queue.
 */
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/LooseBody.h"
#include "game/audio/KorvaneAudio.h"
#include "game/collapse/BigCollapse.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using Voxels::VoxelWorld;

namespace {

constexpr float LongestFall = 8; ///< seconds; what never comes to rest breaks up then

void Discard(const Ref<VoxelWorld>& world)
{
    if (!world)
        return;
    world->Object().SetActive(false);
    world->ReleaseNative();
    world->Object().Destroy();
}

} // namespace

void BigCollapse::HangSegment(Segment& segment) const
{
    // The lean grows over the last 0.35 seconds before release. With half of that left `tilt` is
    // 0.5, which gives an eighth of `sag`.
    const float tilt = Clamp01(1 - std::max(segment.releaseAt - Age, 0.01f) / 0.35f);
    const Quat turn = AngleAxis(0.5f * sag * tilt * tilt, axis);
    segment.world->Pose().SetPose(
        segment.pivot + turn * (segment.basePos - segment.pivot) + EffectRandom().InUnitSphere() * 0.03f, turn * segment.baseRot);
}

void BigCollapse::ReleaseSegment(Segment& segment)
{
    segment.released = Age;
    // The starting speed is also the first value that FallSegment compares with to notice an
    // impact.
    segment.last = Down * 2.0f + outward * 0.4f;
    segment.body->interpolate = true;
    // Until here HangSegment sets the pose; from now on physics moves the body.
    segment.body->SetKinematic(false);
    segment.body->SetVelocity(segment.last);
    segment.body->SetSpin(axis * 0.45f + EffectRandom().InUnitSphere() * 0.15f);
    FX::FxSystem::Sparks(segment.pivot, outward + Down,
                         {.count = 8, .color = {1, 0.75f, 0.35f, 1}, .speed = {2, 8}, .spread = 0.6f, .life = 0.8f});
}

void BigCollapse::FallSegment(Segment& segment, float seconds)
{
    const float fallen = Age - segment.released;
    const Vec3 velocity = segment.body->Velocity(), next = velocity + Down * (ExtraGravity * seconds);
    // A sudden loss of speed: it met something.
    if (fallen > 0.25f && segment.touched < 0 && segment.last.y < -2 && next.y > segment.last.y + 1.5f)
        segment.touched = Age;
    // Slower than 0.5 m/s counts as rest, but only after 0.7 seconds, so that a slow start isn't
    // taken for it.
    const bool rests = fallen > 0.7f && glm::dot(velocity, velocity) < 0.25f;
    if (fallen > LongestFall || rests || (segment.touched >= 0 && Age >= segment.touched + SettleSeconds))
        return LandSegment(segment);
    // The extra gravity is added to the speed by hand in each step. After a touch `last` stays as
    // it was, so the rubble inherits the speed from before the impact.
    segment.body->SetVelocity(next);
    if (segment.touched < 0)
        segment.last = next;

    const Bounds box = segment.world->WorldBounds().Grown(0.4f);
    CrushAndDetonate(box);
    // Each segment rams the pilot at most once, and only at 2 m/s or more.
    if (!segment.struck && glm::dot(next, next) >= 4 && pilot.IsIn(box)) {
        segment.struck = true;
        pilot.Hurt(RamDamage, box.Centre());
    }
}

void BigCollapse::CrushAndDetonate(const Bounds& box) const
{
    const std::vector<Ref<VoxelDroneAI>> drones = VoxelDroneAI::Active; // each death may end others
    for (size_t i = drones.size(); i-- > 0;) {
        const VoxelDroneAI* drone = drones[i].Get();
        if (!drone || !drone->IsActive() || drone->IsDead() || !box.Contains(drone->Center()))
            continue;
        if (auto* body = drone->Object().Get<VoxelWorld>())
            body->CarveSphere(drone->Center(), 2.5f * drone->bodyRadius, {.hardnessCap = 2});
    }
    // Breaking a prop can change the list of worlds, so the props are gathered first and each is
    // checked again before its turn.
    std::vector<Ref<VoxelWorld>> props;
    for (const Ref<VoxelWorld>& world : VoxelWorld::All)
        if (world && world->IsVolatileProp && world->IsActive() && !world->IsRetired() && box.Touches(world->WorldBounds()))
            props.push_back(world);
    for (const Ref<VoxelWorld>& prop : props)
        if (prop)
            prop->BreakCore(prop->WorldBounds().Centre());
}

// ---- Landing --------------------------------------------------------------------------------------------------------

void BigCollapse::LandSegment(Segment& segment)
{
    // Set before anything else, so the segment counts as landed even if the function returns
    // early.
    segment.landed = true;
    Hits.push_back(Age);
    // Box and centre of mass are taken while the segment is still active, and as copies they
    // remain usable below.
    const Bounds box = segment.world->WorldBounds();
    const Vec3 middle = segment.body->CentreOfMass();
    segment.world->Object().SetActive(false);
    CrushAndDetonate(box.Grown(0.6f));
    // What was just set off may have destroyed the segment, too.
    if (!segment.world)
        return;
    ThrowCubes(segment);
    for (const Wreckage::Cells& crumb : segment.plan.crumbs)
        Throw(segment, crumb, true);
    for (const Wreckage::Cells& chunk : segment.plan.pieces)
        Throw(segment, chunk, false);
    CleanUpAfter(segment);

    const float dust = Wreckage::DustBelow(box);
    KorvaneAudio::PlayAt(SoundId::Collapse, middle);
    KorvaneAudio::PlayAt(SoundId::CollapseThump, middle);

    if (!pilot)
        return;
    // At the segment the blast does its full 10, at the edge of its reach a fifth of that. With
    // `dust` 3 the reach is 7 m, and at 3.5 m the damage is 6.
    const float distance = std::sqrt(box.SquaredDistance(pilot.Position())), reach = 1.5f * dust + 2.5f;
    pilot.Shake(glm::clamp(1.6f - 0.06f * distance, 0.0f, 1.4f));
    if (distance < reach)
        pilot.Hurt((1 - 0.8f * distance / reach) * BlastDamage, box.Nearest(pilot.Position()));
}

void BigCollapse::ThrowCubes(const Segment& segment) const
{
    auto* pool = FX::VoxelDebrisPool::Instance();
    if (!pool)
        return;
    Random& dice = EffectRandom();
    // Only loose cells that weren't shot away become cubes.
    for (const Int3 cell : Wreckage::Left(*segment.world, segment.plan.loose, segment.plan.origin)) {
        const Vec3 way = dice.InUnitSphere() * Vec3{1, 0, 1};
        const Vec3 velocity = way * dice.Range(1.0f, 4.0f) + Up * dice.Range(1.0f, 5.0f);
        const Vec3 spin = dice.InUnitSphere() * 12.0f;
        pool->Spawn(segment.world->VoxelCenterWorld(cell), velocity, spin, segment.world->Get(cell), dice.Range(0.18f, 0.4f), 0);
    }
}

void BigCollapse::Throw(const Segment& segment, const Wreckage::Cells& chunk, bool evictable)
{
    // The work comes in two parts: this one builds the piece when its turn comes, and the function
    // it returns lets the piece go. It holds copies of what it needs from the segment and looks
    // again at which cells are left; fewer than 8 make no piece.
    rubble.Add([this, from = segment.world, cells = chunk, origin = segment.plan.origin, fall = segment.last,
                evictable]() -> RubbleQueue::Release {
        if (!from || !from->IsInitialized())
            return {};
        const Wreckage::Cells left = Wreckage::Left(*from, cells, origin);
        if (left.size() < 8)
            return {};
        VoxelWorld& made = Wreckage::Copy(*from, left, "Rubble", &Object(), false, false, true);
        return [this, made = Ref<VoxelWorld>(made), voxels = static_cast<int>(left.size()), fall, evictable] {
            Random& dice = EffectRandom();
            LooseBody& body = Wreckage::Loosen(*made, voxels, 0, 0);
            const Vec2 way = dice.InUnitCircle();
            // A little of the fall lives on: at 10 m/s downward the piece gets 1.2 of it.
            body.SetVelocity(Vec3{way.x, 0, way.y} * dice.Range(1.0f, 3.5f) + Up * dice.Range(0.5f, 2.5f) + fall * 0.12f);
            body.SetSpin(dice.InUnitSphere() * 2.5f);
            Rubble.push_back(made);
            // Only crumbs enter the heap, so the larger pieces are never cleared to make room.
            if (evictable)
                Heap.push_back(made);
        };
    });
}

/// Once its pieces stand, the segment is gone for good; after the last one the slice too.
void BigCollapse::CleanUpAfter(const Segment& segment)
{
    // Has to be queued after the Throw calls, which still need the segment's world as their
    // source.
    rubble.Add([this, world = segment.world]() -> RubbleQueue::Release {
        // The heap is shared by all collapses. It is trimmed only here, so it can exceed RubbleCap
        // between landings.
        while (Heap.size() > RubbleCap) {
            Discard(Heap.front());
            Heap.pop_front();
        }
        Discard(world);
        if (AllLanded())
            Discard(piece);
        return {};
    });
}

} // namespace Korvane::Gameplay
