/*
 * Runs the collapse of a structure step by step, from the blown core to the last blast. The first
 * step copies the structure and hands the planning to a job; after that a few hidden sections are
 * built at a time, and once the last is ready they replace the structure in one go. From then on
 * each section shudders, tears at its own age, falls by a formula and lands, which raises the heap
 * for those that follow. `Age` is the clock behind all of this and is held back until the sections
 * are ready. Shattered pieces pass through `rubble`, which is worked on even after `Done`.
 */
#include "game/collapse/StagedCollapse.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/Queries.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/common/Eye.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/DroneDeathFx.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/reactor/ReactorCore.h"

namespace Korvane::Gameplay {

using Voxels::VoxelWorld;

namespace {

constexpr float LongestStep = 0.05f; ///< seconds
constexpr float FirstTear = 0.9f;    ///< seconds; until then all sections must be ready
constexpr float PlannedBy = 0.45f;   ///< seconds; then the plan is waited for
constexpr float HeapLayer = 0.7f;    ///< metres by which each landing raises the heap
constexpr int CrushEvery = 12;       ///< steps
constexpr int DustEvery = 8;
constexpr float DustAfter = 0.4f; ///< seconds

} // namespace

// Records what falls and where; the work begins with the first `Step`. A collapse that is already
// running is not stopped here, `Current` merely moves on to the new one.
StagedCollapse& StagedCollapse::Begin(VoxelWorld& structure, Vec3 centre)
{
    SceneObject* parent = VoxelWorld::FragmentParent ? VoxelWorld::FragmentParent.Get() : structure.Object().Parent();
    auto& collapse = SceneObject::Create("Staged Collapse", parent).Add<StagedCollapse>();
    collapse.structure = structure;
    collapse.centre = centre;
    Current = collapse;
    return collapse;
}

void StagedCollapse::OnCoreBlown(ReactorCore& core)
{
    if (auto* host = core.Object().Get<VoxelWorld>(); host && host->HoldWhenBroken)
        Begin(*host, core.Center());
}

void StagedCollapse::Update()
{
    // A long frame counts as 0.05 s at most, so the fall slows down instead of jumping through the
    // ground. Once done, steps go on until the rubble queue is empty.
    if (Time::Delta() > 0 && (!Done || !rubble.IsEmpty())) // in a pause nothing shudders
        Step(std::min(Time::Delta(), LongestStep));
}

void StagedCollapse::Step(float seconds)
{
    if (!std::exchange(cut, true))
        Cut();
    if (!ready)
        BuildSections();
    // Comes before the check of `Done`, or pieces still queued at the finale would not come loose.
    rubble.Work();
    if (Done)
        return;
    ++steps;
    Age += seconds;
    // One offset for all sections in a step, so that they shake together like the single structure
    // they still seem to be.
    shudder = EffectRandom().InUnitSphere();
    if (!ready) {
        // Late sections thus delay the fall instead of cutting its start: the foot tears at this
        // very age, and drops from its place in the steps after.
        Age = std::min(Age, FirstTear);
        return;
    }
    Spit();
    RaiseDust();
    for (Section& section : parts)
        if (!section.broken)
            Move(section);
    // The last blast waits 0.35 s after the last landing. With no sections at all, both counts are
    // 0 and the collapse ends at once.
    if (landed == static_cast<int>(parts.size()) && (landed == 0 || Age >= lastHit + 0.35f))
        Finale();
}

// ---- From one structure to its sections -----------------------------------------------------------------------------

void StagedCollapse::Cut()
{
    if (!structure || !structure->IsInitialized() || structure->SolidCount == 0) {
        // With no parts to wait for, the same step goes on to `Finale`, which ends without a
        // blast.
        ready = true; // nothing falls
        return;
    }
    pilot = NearbyPilot::Find();
    // Gathered before any section exists: sections hang below this object, which may share the
    // structure's parent, and would otherwise be carved by their own fall.
    if (SceneObject* around = structure->Object().Parent())
        for (VoxelWorld* world : around->AllInChildren<VoxelWorld>())
            if (structure != world)
                crushed.emplace_back(world);

    const auto copy = SectionPlan::Structure::Copy(*structure, centre);
    plan = std::make_shared<SectionPlan>();
    // The job shares ownership of the copy and the plan and touches nothing else, so it may
    // outlive this component. The seed is drawn here, on the calling thread, and not inside the
    // job.
    planning = Jobs::Schedule([copy, plan = plan, seed = EffectRandom().Bits()] { *plan = SectionPlan::Make(*copy, seed); });
    KorvaneAudio::PlayAt(SoundId::ReactorRumble, centre);
}

/// One or two a frame. They stay hidden until the last is ready.
void StagedCollapse::BuildSections()
{
    // While the budget counts time, frames pass without blocking until the plan is done or `Age`
    // reaches `PlannedBy`. Otherwise `Arrange` waits for the job right away.
    if (CollapseBudget::CountsTime && !planning.IsDone() && Age < PlannedBy)
        return;
    // `Arrange` clears the plan, so this happens once, however many frames the building takes.
    if (plan)
        Arrange();
    for (int built = 0; structure && Sections.size() < parts.size(); ++built) {
        if (!CollapseBudget::CanBuildMore(built))
            return;
        const double began = CollapseBudget::Milliseconds();
        // `Sections` grows by one with each world built, so its size is also the index of the next
        // part to build.
        Section& section = parts[Sections.size()];
        VoxelWorld& world =
            Wreckage::Copy(*structure, section.cells, fmt::format("Section {}", Sections.size()), &Object(), true, false, true);
        auto& body = world.Object().Add<LooseBody>();
        // `Move` sets the pose itself, so physics must not drive the body as well.
        body.SetKinematic(true);
        body.interpolate = false;
        section.world = world;
        // The resting pose. `Move` works from it in each step, so neither the shudder nor rounding
        // adds up.
        section.basePos = world.Pose().Position();
        section.baseRot = world.Pose().Rotation();
        // The world holds these cells now. The pieces, edge and loose cells are still needed, and
        // stay in the structure's coordinates.
        section.cells = {};
        world.Object().SetActive(false);
        Sections.emplace_back(world.Object());
        CollapseBudget::RecordBuild(CollapseBudget::Milliseconds() - began);
    }
    parts.resize(Sections.size()); // fewer, if the structure went away meanwhile
    TakeOver();
}

void StagedCollapse::Arrange()
{
    // The job writes to the plan, so nothing may read it before this returns.
    planning.Complete();
    ground = FloorBelow(plan->minY);
    const bool grounded = ground + 1.5f >= plan->minY;
    Random& dice = EffectRandom();
    for (SectionPlan::Section& planned : plan->sections) {
        Section& section = parts.emplace_back(Section{std::move(planned)});
        const bool foot = grounded && parts.size() == 1; // gives way first, and tips over
        // Higher sections hit harder: 1.5 for the lowest, 3.18 for the fifth.
        section.blast = 0.42f * static_cast<float>(parts.size() - 1) + 1.5f;
        // Apart from the foot, all sections tear at the same age and with the same kick, so they
        // keep their spacing on the way down and the lower ones reach the heap first.
        section.tearAt = foot ? FirstTear : grounded ? 1.0f : 1.6f;
        section.kick = foot ? 4.0f : grounded ? 2.0f : 3.0f;
        if (foot)
            section.spin = {dice.Range(-9.0f, 9.0f), 0, dice.Range(-9.0f, 9.0f)};
        // Without a floor near it the lowest section gets no seam: `Spit` passes over it, and
        // `Tear` throws no jets from it.
        if (parts.size() == 1 && !grounded)
            section.seam.clear();
    }
    plan = nullptr;
}

/// What is beneath the structure, and none of what stands about it: the sections break through that.
float StagedCollapse::FloorBelow(float low) const
{
    constexpr float Reach = 60, Bottomless = 15;
    const SceneObject* around = structure ? structure->Object().Parent() : nullptr;
    QueryFilter floors(KorvaneLayers::StructureMask);
    floors.ignore = around ? around : structure ? &structure->Object() : nullptr;
    const Hit hit = Physics::Ray({centre.x, low + 1, centre.z}, Down, Reach, floors);
    // With nothing within reach, a lowest point at 20 m puts the ground at 5 m, so the sections
    // still land and the collapse can end.
    return hit ? hit.point.y : low - Bottomless;
}

void StagedCollapse::TakeOver()
{
    ready = true;
    // The sections appear in the same call that empties the structure, so there is neither a gap
    // nor a moment with both in sight.
    for (const Ref<SceneObject>& section : Sections)
        if (section)
            section->SetActive(true);
    if (!structure)
        return;
    // The cells must be writable before they are cleared, and the rebuild must follow the
    // clearing, or the structure would still show where its sections fall.
    structure->EnsureCanMutate();
    std::ranges::fill(structure->VoxelData(), 0);
    structure->MarkAllDirty();
    structure->RebuildDirtyNow();
    structure->Retire();
    Wreckage::HideCarried(*structure);
}

// ---- The fall -------------------------------------------------------------------------------------------------------

/// Sparks where it still holds.
void StagedCollapse::Spit()
{
    if (Age < nextSpit)
        return;
    Random& dice = EffectRandom();
    nextSpit = Age + dice.Range(0.06f, 0.16f);
    std::vector<const Section*> live;
    for (const Section& section : parts)
        if (!section.torn && !section.seam.empty())
            live.push_back(&section);
    if (live.empty())
        return;
    // Favours the lowest section that still holds: of four, it gets 0.6 + 0.4 / 4, so 70 % of the
    // sparks.
    const Section& section = *live[dice.Chance(0.6f) ? 0 : dice.Range(0, static_cast<int>(live.size()))];
    const Vec3 at = section.seam[dice.Range(0, static_cast<int>(section.seam.size()))];
    FX::FxSystem::Sparks(at, at - section.centre,
                         {.count = 14, .color = {1, 0.75f, 0.35f, 1}, .speed = {3, 10}, .spread = 0.8f, .size = 1.3f});
}

void StagedCollapse::Move(Section& section)
{
    // A section whose world is gone counts as landed, or the finale would wait for it forever.
    if (!section.world) {
        section.broken = true;
        ++landed;
        return;
    }
    Vec3 position = section.basePos, velocity{0};
    Quat rotation = section.baseRot;
    const float fallen = Age - section.tearAt;
    if (fallen <= 0) {
        // The shudder grows from about 2 cm at the start to 6 cm just before the tear.
        position += shudder * (0.8f * (0.03f + 0.05f * Clamp01(Age / section.tearAt)));
    } else {
        if (!std::exchange(section.torn, true))
            Tear(section);
        const Quat turn = Euler(section.spin * fallen);
        // With a kick of 4, one second of falling gives (2 + 4) * 1 = 6 m, at a speed of 8 m/s.
        const float drop = (0.5f * Gravity * fallen + section.kick) * fallen;
        // The pose belongs to the world's own origin, so that point is swung around the section's
        // centre; turning the rotation alone would make the section pivot about its origin.
        position = section.centre + turn * (section.basePos - section.centre) + Down * drop;
        rotation = turn * section.baseRot;
        velocity = Down * (Gravity * fallen + section.kick);
    }
    section.world->Pose().SetPose(position, rotation);
    // A foot's grown box may touch the ground from the start. This pause keeps it from landing in
    // the step in which it tears.
    if (fallen <= 0.05f)
        return;

    // Takes points of the resting section to where they are now: back to the origin, through the
    // turn made since, then out to the new position. The box and centre are stored at rest and
    // need this.
    const Mat4 moved = glm::translate(Mat4{1}, position) * glm::mat4_cast(rotation * glm::conjugate(section.baseRot)) *
                       glm::translate(Mat4{1}, -section.basePos);
    const Bounds box = section.box.Transformed(moved).Grown(0.5f);
    const Vec3 middle{moved * Vec4(section.centre, 1)};
    // Each section strikes the pilot once at most, however many steps the two overlap.
    if (!section.struck && pilot.IsIn(box)) {
        section.struck = true;
        pilot.Shove(middle, 8);
        pilot.Hurt(SectionDamage, middle);
    }
    // Relies on `section` being an element of `parts`, not a copy.
    const auto index = &section - parts.data();
    // The first section carves at step 12, the second at step 10, the third at step 8; up to six
    // sections keep out of each other's way.
    if ((steps + 2 * index) % CrushEvery == 0) // each in a step of its own
        Crush(section, middle);
    if (landed == 0 && (steps + 3 * index) % DustEvery == 0)
        Wreckage::Dust({middle.x, box.max.y, middle.z}, 2, 0.25f * section.Width());
    // After three landings the heap stands 2.1 m above the ground. `landed` rises within the loop
    // over the sections, so a later one in the same step already meets the higher heap.
    if (box.min.y <= ground + HeapLayer * static_cast<float>(landed))
        Land(section, box, middle, velocity);
}

void StagedCollapse::Crush(const Section& section, Vec3 middle) const
{
    const float radius = 0.55f * section.Width();
    // The list dates from the start of the collapse, so a neighbour may be gone by now.
    for (const Ref<VoxelWorld>& world : crushed)
        if (world && world->IsInitialized() && world->SphereTouchesBounds(middle, radius))
            world->CarveSphere(middle, radius, {.coarseFloor = true, .deferConnectivity = true});
}

void StagedCollapse::Tear(Section& section)
{
    KorvaneAudio::PlayAt(SoundId::CollapseThump, section.centre);
    // The edge is listed in the structure's coordinates; `Left` shifts it into the section's own
    // grid and drops cells that no longer exist.
    section.world->Glow(Wreckage::Left(*section.world, section.edge, section.origin), 0.9f);
    Random& dice = EffectRandom();
    std::vector<Vec3>& seam = section.seam;
    const size_t jets = std::min<size_t>(seam.size(), 14);
    for (size_t i = 0; i < jets; ++i) {
        // Shuffles just the front of the seam, so that up to 14 jets all start from different
        // entries without sorting the whole list.
        std::swap(seam[i], seam[dice.Range(static_cast<int>(i), static_cast<int>(seam.size()))]);
        FX::FxSystem::Sparks(seam[i], seam[i] - section.centre,
                             {.count = 10, .color = {1, 0.8f, 0.4f, 1}, .speed = {4, 14}, .spread = 0.7f, .size = 1.5f});
        Wreckage::Dust(seam[i], 1, 1.4f);
    }
    const Camera* eye = Eye::Now();
    const Vec3 toEye = eye ? Normalised(eye->Pose().Position() - section.centre) : Forward;
    const float wide = section.Width();
    // Placed on the side that faces the eye and outside the section, which would hide it
    // otherwise. A section 10 m wide gets it 7 m out, with a range of 23 m.
    FX::FxSystem::Flash(section.centre + toEye * (0.6f * wide + 1),
                        {.color = {1, 0.72f, 0.4f, 1}, .intensity = 6 * wide + 30, .range = 1.5f * wide + 8, .seconds = 0.45f});
}

// ---- Landing --------------------------------------------------------------------------------------------------------

void StagedCollapse::Land(Section& section, const Bounds& box, Vec3 middle, Vec3 velocity)
{
    section.broken = true;
    ++landed;
    // From here on the centre is the place of impact and no longer that at rest. `Shatter` throws
    // from it, and `Finale` sets the last blast above it.
    section.centre = middle;
    Shatter(section, velocity);
    // `landed` already includes this section, so the blast sits on top of the layer that it adds.
    const Vec3 at{middle.x, ground + HeapLayer * static_cast<float>(landed), middle.z};
    Boom(at + Up * (0.5f * section.blast), section.blast);
    dust.push_back({Age + DustAfter, box});
    VoxelWorld::CarveAll(at, 0.9f * section.blast + 1.2f, {.coarseFloor = true, .skipFragments = true});
    Hurt(at, 3 * section.blast + 3, BlastDamage);
    KorvaneAudio::PlayAt(SoundId::Collapse, at);
    KorvaneAudio::PlayAt(SoundId::CanisterBlast, at);
    lastHit = Age;
    Hits.push_back(Age);
}

/// It rolls out once the fire is over: fresh dust would burn with it.
void StagedCollapse::RaiseDust()
{
    // Clouds are queued by age with the same delay, so the first one that is not due ends the
    // search.
    while (!dust.empty() && Age >= dust.front().at) {
        for (int i = 0; i < 2; ++i)
            Wreckage::DustBelow(dust.front().from);
        dust.pop_front();
    }
}

void StagedCollapse::Shatter(const Section& section, Vec3 velocity)
{
    section.world->Object().SetActive(false);
    ThrowCubes(section);
    // Two stages: the outer function copies a piece into its own world, the slow part, and the
    // function it returns sets that world loose. Both run later, so they capture copies and not
    // the section.
    for (const Wreckage::Cells& piece : section.pieces)
        rubble.Add([this, world = section.world, piece, origin = section.origin, from = section.centre, blast = section.blast,
                    velocity]() -> RubbleQueue::Release {
            if (!world || !world->IsInitialized())
                return {};
            const Wreckage::Cells cells = Wreckage::Left(*world, piece, origin);
            // Seven cells or fewer are not worth a body; an empty release drops them.
            if (cells.size() <= 7)
                return {};
            VoxelWorld& chunk = Wreckage::Copy(*world, cells, "Rubble", &Object(), false, false, true);
            return [this, chunk = Ref<VoxelWorld>(chunk), voxels = static_cast<int>(cells.size()), from, blast, velocity] {
                Random& dice = EffectRandom();
                const bool hot = dice.Chance(0.3f);
                const float heat = hot ? dice.Range(0.6f, 0.85f) : dice.Range(0.12f, 0.4f);
                LooseBody& body = Wreckage::Loosen(*chunk, voxels, heat, hot ? dice.Range(5.0f, 9.0f) : dice.Range(1.5f, 3.0f));
                constexpr Vec3 Level{1, 0, 1};
                const Vec3 at = body.CentreOfMass();
                // The outward throw fades with level distance from the collapse's centre: 0.6 at 4
                // m, nothing from 10 m on. This keeps the heap together.
                const float near = Clamp01(1 - glm::length((at - centre) * Level) / 10);
                const Vec3 outward = Normalised((at - from) * Level);
                body.SetVelocity(outward * (dice.Range(1.0f, 3.5f) * std::max(1.0f, blast / 2.5f) * near) +
                                 Up * dice.Range(0.0f, 1.6f) + velocity * 0.12f);
                body.SetSpin(dice.InUnitSphere() * 2.5f);
                Rubble.push_back(chunk);
            };
        });
    // Queued behind the pieces, as they copy their cells from this hidden world.
    rubble.ThenFree(section.world);
}

void StagedCollapse::ThrowCubes(const Section& section) const
{
    auto* pool = FX::VoxelDebrisPool::Instance();
    if (!pool)
        return;
    Random& dice = EffectRandom();
    const VoxelWorld& world = *section.world;
    for (const Int3 cell : Wreckage::Left(world, section.loose, section.origin)) {
        // The world is hidden but still has its last pose, so the cubes start where the section
        // struck.
        const Vec3 at = world.VoxelCenterWorld(cell);
        const Vec3 velocity =
            Normalised(at - section.centre) * dice.Range(1.0f, 3.0f) + dice.InUnitSphere() * 7.0f + Up * dice.Range(1.0f, 6.0f);
        const float size = dice.Range(0.2f, 0.42f), glow = dice.Range(0.6f, 1.0f);
        pool->Spawn(at, velocity, dice.InUnitSphere() * 12.0f, world.Get(cell), size, glow,
                    world.HasRoomGrade() ? world.RoomShade : 1);
    }
}

void StagedCollapse::Finale()
{
    Done = true;
    heavy.End();
    if (parts.empty())
        return;
    // The highest section, since parts are ordered from the lowest up.
    const Section& top = parts.back();
    const Vec3 at{top.centre.x, ground + 2, top.centre.z};
    Boom(at, 1.5f * top.blast);
    Weapons::Blast::Impulse(at, 4 * top.blast, 3);
    Hurt(at, 4 * top.blast + 6, FinaleDamage);
    KorvaneAudio::PlayAt(SoundId::ReactorBlast, at);
    Hits.push_back(Age);
}

void StagedCollapse::Boom(Vec3 at, float size)
{
    // `Next` is shared with other users of the effect, so it is put back once this one has played.
    const int next = std::exchange(FX::DroneDeathFx::Next, 0);
    FX::DroneDeathFx::Play(at, size, NoTurn, &Object());
    FX::DroneDeathFx::Next = next;
    FX::FxSystem::Sparks(at, Up,
                         {.count = Round(70 * size),
                          .color = {1, 0.6f, 0.18f, 1},
                          .speed = {4, 4 * size + 9},
                          .spread = 1.4f,
                          .size = 1.6f,
                          .life = 1.6f});
    FX::FxSystem::Sparks(
        at, Up,
        {.count = Round(20 * size), .color = {1, 0.25f, 0.05f, 1}, .speed = {2, 7}, .spread = 1.2f, .size = 1.8f, .life = 3});
}

void StagedCollapse::Hurt(Vec3 at, float radius, float damage) const
{
    if (!pilot)
        return;
    const float distance = pilot.DistanceTo(at), share = distance / radius;
    // Shakes the pilot even beyond the radius of harm: 1.7 at 10 m, and still 0.2 from about 29 m
    // on.
    pilot.Shake(glm::clamp(2.5f - 0.08f * distance, 0.2f, 2.0f));
    if (share >= 1)
        return;
    pilot.Shove(at, 9 * (1 - share));
    // Halfway out, 60 % of the damage is left; at the rim it stops at 20 % and does not fade to
    // nothing.
    pilot.Hurt((1 - 0.8f * share) * damage, at);
}

} // namespace Korvane::Gameplay
