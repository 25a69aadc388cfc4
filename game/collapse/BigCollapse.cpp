/*
 * Takes over a large slice that broke off, lets it hang and sag while a job plans its segments,
 * then swaps it for them. Take decides and Setup starts the job; from then on Step drives
 * everything by Age. Hang runs until the segments are built and the hold time is over, and Release
 * then hands the slice's place to them. After that each segment hangs, is released, falls and
 * lands by itself, and the collapse is done when all have landed and the rubble queue is empty.
 */
#include "game/collapse/BigCollapse.h"

#include "engine/core/Angles.h"
#include "engine/core/Hooks.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/LooseBody.h"
#include "game/audio/KorvaneAudio.h"
#include "game/fx/FxSystem.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using Voxels::VoxelWorld;

namespace {

constexpr float LongestStep = 0.05f; ///< seconds
constexpr float PlannedBy = 0.4f;    ///< seconds; then the plan is waited for
constexpr Vec3 Level{1, 0, 1};

} // namespace

void BigCollapse::ResetStatics()
{
    Active.clear();
    Heap.clear();
}
static const Hooks::Anew atLoad(BigCollapse::ResetStatics);

// ---- The slice is offered -------------------------------------------------------------------------------------------

bool BigCollapse::Take(VoxelWorld& source, VoxelWorld& piece, int voxels)
{
    // Both limits must be met. With cells of 0.25 m that means at least 320 cells and a longest
    // side of 20.
    const float size = piece.VoxelSize(), longest = static_cast<float>(std::max({piece.Dims.x, piece.Dims.y, piece.Dims.z}));
    if (size * size * size * static_cast<float>(voxels) < MinVolume || size * longest < MinLength)
        return false;
    // Finished collapses go first, so that they don't count toward MaxAtOnce.
    std::erase_if(Active, [](const Ref<BigCollapse>& collapse) { return !collapse || collapse->Done; });
    if (Active.size() >= MaxAtOnce)
        return false;
    auto& collapse = SceneObject::Create("Big Collapse", piece.Object().Parent()).Add<BigCollapse>();
    collapse.Setup(source, piece);
    Active.emplace_back(collapse);
    return true;
}

void BigCollapse::Setup(VoxelWorld& source, VoxelWorld& taken)
{
    // The pose at the start is kept because Hang works out each frame's pose from it, and the
    // number of cells because PartWith tells by it whether the slice was shot since.
    piece = taken;
    basePos = taken.Pose().Position();
    baseRot = taken.Pose().Rotation();
    initialSolidCount = taken.SolidCount;
    carried = source.Carries;
    pilot = NearbyPilot::Find();
    // Hang sets the pose itself in each frame, so the body must not smooth it as well.
    if (auto* body = taken.Object().Get<LooseBody>())
        body->interpolate = false;
    // Must come before the job is scheduled, which takes the hinge along in cell units.
    FindHinge(source);

    const std::span<const uint8_t> cells = taken.VoxelData();
    // The job works on its own copy of the cells, since the slice can still be shot meanwhile. It
    // shares ownership of copy and plan, so both outlive this component if need be.
    auto copy = std::make_shared<SlicePlan::Slice>(SlicePlan::Slice{
        {cells.begin(), cells.end()}, taken.Dims, taken.VoxelSize(), taken.Pose().PointToLocal(hinge) / taken.VoxelSize()});
    plan = std::make_shared<SlicePlan>();
    planning = Jobs::Schedule([copy, plan = plan] { *plan = SlicePlan::Make(*copy); });
}

/// A slice of a bridge sags about the end that still holds, one of a fallen tower about its foot; others just shiver.
void BigCollapse::FindHinge(const VoxelWorld& source)
{
    const Bounds& box = piece->WorldBounds();
    const Vec3 centre = box.Centre(), half = box.HalfSize();
    const Transform& pose = source.Pose();
    Vec3 way{0};
    // A ground structure counts as fallen when its up axis leans more than 60 degrees; `way` then
    // points from its foot to its top.
    if (source.Connectivity() == Voxels::Connectivity::Ground && std::abs(pose.Up().y) < 0.5f)
        way = pose.Up();
    if (source.Connectivity() == Voxels::Connectivity::Span) {
        way = source.SpanAxis == 0 ? pose.Right() : source.SpanAxis == 1 ? pose.Up() : pose.Forward();
        if (glm::dot(way, centre - source.WorldBounds().Centre()) > 0)
            way = -way; // toward the middle
    }
    way *= Level;
    hinge = centre;
    // With no direction, or one steeper than 45 degrees, `outward` and `sag` stay zero and the
    // hinge is the centre, so the slice only shivers.
    if (glm::dot(way, way) <= 0.5f)
        return;
    outward = Normalised(way);
    // About this axis a positive angle lowers the free end.
    axis = glm::cross(Up, outward);
    const float reach = std::abs(half.x * outward.x) + std::abs(half.z * outward.z);
    // The hinge lies at the bottom of the box, on the side that `outward` points away from.
    hinge = centre - outward * reach - Up * half.y;
    // The free end sinks by about 2.2 m whatever the length: a slice 10 m long turns by 12.4
    // degrees. The limits keep short ones from tipping over 16 degrees and long ones from seeming
    // still.
    sag = glm::clamp(glm::degrees(Atan2(2.2f, 2 * reach)), 2.5f, 16.0f);
    hold += std::min(0.04f * reach, 0.7f);
}

Voxels::VoxelWorld* BigCollapse::Falling() const
{
    if (!releasedFlag)
        return piece.Get();
    const auto next = std::ranges::find(segments, false, &Segment::landed);
    return next == segments.end() ? nullptr : next->world.Get();
}

void BigCollapse::Destroyed() { std::erase(Active, this); }
void BigCollapse::Update()
{
    // Age grows by these capped steps, so a slow frame stretches the collapse rather than skipping
    // part of it.
    if (Time::Delta() > 0) // in a pause nothing shivers
        Step(std::min(Time::Delta(), LongestStep));
}

void BigCollapse::Step(float seconds)
{
    if (Done)
        return;
    Age += seconds;
    if (!releasedFlag)
        return Hang();
    for (Segment& segment : segments) {
        if (segment.landed)
            continue;
        // A segment that was shot away counts as landed; otherwise the collapse would never end.
        if (!segment.world || !segment.world->IsInitialized() || !segment.body)
            segment.landed = true;
        else if (segment.released >= 0)
            FallSegment(segment, seconds);
        else if (Age >= segment.releaseAt)
            ReleaseSegment(segment);
        else
            HangSegment(segment);
    }
    // The queued work refers to this component, so Done has to wait until the queue is empty.
    rubble.Work();
    Done = AllLanded() && rubble.IsEmpty();
    if (Done)
        heavy.End();
}

bool BigCollapse::AllLanded() const { return std::ranges::all_of(segments, &Segment::landed); }

// ---- It hangs by an edge --------------------------------------------------------------------------------------------

void BigCollapse::Hang()
{
    if (!piece || !piece->IsInitialized() || !piece->Object().Get<LooseBody>()) { // shot to pieces
        // Segments built so far are still hidden, and nothing else would clear them away.
        for (const Segment& segment : segments)
            if (segment.world)
                segment.world->Object().Destroy();
        Done = true;
        return heavy.End();
    }
    Random& dice = EffectRandom();
    const float tilt = Clamp01(Age / hold);
    // Squaring makes the sag start gently: at half the hold time it has a quarter of its angle.
    // Turning basePos and baseRot rather than the last pose keeps the shiver from adding up.
    const Quat turn = AngleAxis(sag * tilt * tilt, axis);
    piece->Pose().SetPose(hinge + turn * (basePos - hinge) + dice.InUnitSphere() * 0.04f, turn * baseRot);
    PrepareSegments();
    if (Age >= nextSpit) {
        nextSpit = Age + dice.Range(0.08f, 0.2f);
        FX::FxSystem::Sparks(hinge + dice.InUnitSphere() * 1.2f, outward + Down,
                             {.count = 14, .color = {1, 0.75f, 0.35f, 1}, .speed = {3, 10}, .spread = 0.8f, .size = 1.3f});
    }
    // PrepareSegments clears `plan` once it has been taken over. A late build keeps the slice
    // hanging past `hold`, fully sagged.
    const bool ready = !plan && std::ranges::all_of(segments, [](const Segment& s) { return static_cast<bool>(s.world); });
    if (Age >= hold && ready)
        Release();
}

/// Builds what the slice will part into, one or two a frame, and hides it.
void BigCollapse::PrepareSegments()
{
    if (plan) {
        // Until PlannedBy an unfinished job is left alone, after that Complete waits for it. As
        // `hold` is at least 0.6, some 0.2 seconds remain for building.
        if (CollapseBudget::CountsTime && !planning.IsDone() && Age < PlannedBy)
            return;
        planning.Complete();
        for (SlicePlan::Segment& planned : plan->segments)
            segments.push_back({std::move(planned)});
        plan = nullptr;
    }
    if (segments.size() == 1)
        segments.front().world = piece; // falls whole
    int built = 0;
    for (Segment& segment : segments) {
        if (segment.world)
            continue;
        // What doesn't fit the budget is built in a later frame; segments that have a world are
        // skipped then.
        if (!CollapseBudget::CanBuildMore(built++))
            return;
        const double began = CollapseBudget::Milliseconds();
        segment.world = Wreckage::Copy(*piece, segment.plan.cells, fmt::format("CollapseSeg_{}", &segment - segments.data()),
                                       &Object(), true, false, true);
        segment.world->Object().SetActive(false);
        CollapseBudget::RecordBuild(CollapseBudget::Milliseconds() - began);
    }
}

void BigCollapse::Release()
{
    releasedFlag = true;
    const Bounds around = piece->WorldBounds().Grown(3);
    for (const Ref<SceneObject>& fitting : carried)
        if (fitting && around.Contains(fitting->Pose().Position()))
            fitting->SetActive(false);
    Wreckage::Dust(hinge, 10, 1.6f);
    KorvaneAudio::PlayAt(SoundId::CollapseThump, hinge);

    // The slice is hidden before its segments appear in the same place, but retired only after
    // PartWith has read its pose and cells.
    if (segments.size() > 1)
        piece->Object().SetActive(false);
    for (Segment& segment : segments)
        PartWith(segment);
    if (segments.size() > 1)
        piece->Retire();
    if (!segments.empty())
        ReleaseSegment(segments.front());
}

/// A segment takes its place in the slice, without the cells that were shot away since it was built.
void BigCollapse::PartWith(Segment& segment)
{
    VoxelWorld& world = *segment.world;
    const auto index = static_cast<float>(&segment - segments.data());
    const bool whole = &world == piece.Get();
    if (!whole) {
        world.Pose().SetPose(piece->Pose().PointToWorld(Vec3(segment.plan.origin) * piece->VoxelSize()),
                             piece->Pose().Rotation());
        // Comparing the counts spares the search through the cells when nothing was shot away.
        if (piece->SolidCount != initialSolidCount) {
            std::vector<Int3> gone;
            for (const Int3 cell : segment.plan.cells)
                if (piece->Get(cell) == Voxels::VoxelType::Air)
                    gone.push_back(cell - segment.plan.origin);
            world.RemoveCells(gone);
        }
        world.Object().SetActive(true);
        world.Glow(Wreckage::Left(world, segment.plan.edge, segment.plan.origin), 0.8f);
        auto& body = world.Object().Add<LooseBody>();
        body.SetKinematic(true);
        body.interpolate = false;
        body.mass = std::max(0.5f, 0.06f * static_cast<float>(world.SolidCount));
    }
    segment.body = world.Object().Get<LooseBody>();
    segment.basePos = world.Pose().Position();
    segment.baseRot = world.Pose().Rotation();
    const Bounds& box = world.WorldBounds();
    // A segment tilts about a point behind its centre; without `outward` this is the centre
    // itself.
    segment.pivot = whole ? hinge : box.Centre() - outward * (0.5f * glm::length(box.HalfSize()));
    // Segments let go 0.11 seconds apart, in the order of the plan.
    segment.releaseAt = Age + 0.11f * index;
}

} // namespace Korvane::Gameplay
