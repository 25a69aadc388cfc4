#include "game/campaign/Airways.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/campaign/AnchorSocket.h"
#include "game/campaign/KeycardDoor.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/WayMap.h"
#include "game/common/KorvaneLayers.h"
#include "game/pilot/ScanTarget.h"
#include "game/voxels/VoxelWorld.h"

#include <span>
#include <utility>

namespace Korvane::Gameplay {
namespace {

constexpr float AroundMark = 4.5f;    ///< metres that a barrier reaches from its mark
constexpr float AroundBreach = 2.25f; ///< and the hole in it, once the mark goes out

Ref<Airways> current;

bool IsBarrier(const Ref<ScanTarget>& mark)
{
    return mark && mark->kind == ScanKind::WeakWall && !mark->Object().Get<AnchorSocket>(); // a clamp closes no way
}

const ScanTarget* BarrierAt(Vec3 place, float spacing)
{
    for (const Ref<ScanTarget>& mark : ScanTarget::All)
        if (IsBarrier(mark) && glm::distance(mark->Position(), place) < AroundMark + spacing)
            return mark.Get();
    return nullptr;
}

bool IsOpenWay(Vec3 from, Vec3 to)
{
    constexpr float Craft = 0.6f;
    return !Physics::Line(from, to, KorvaneLayers::WallMask) &&
           !Physics::SphereCast(from, Craft, to - from, glm::distance(from, to), KorvaneLayers::WallMask);
}

/// What one flies to may be solid itself, and as large as this.
bool Sees(Vec3 from, Vec3 goal)
{
    constexpr float Largest = 5; // metres
    const Hit first = Physics::Ray(from, goal - from, glm::distance(from, goal), KorvaneLayers::WallMask);
    return !first || glm::distance(first.point, goal) < Largest;
}

/// The places from there to the goal; none where no way is known.
std::vector<Int3> WayFrom(Vec3 from, const WayMap& map)
{
    const CraftRoom& room = map.Room();
    std::vector<Int3> near = map.Near(from);
    if (near.empty())
        return {};
    std::ranges::sort(near, {}, [&](Int3 place) { return glm::distance(room.Middle(place), from); });
    const auto open = std::ranges::find_if(near, [&](Int3 place) { return IsOpenWay(from, room.Middle(place)); });
    return map.From(open == near.end() ? near.front() : *open);
}

/// Who flees shoots through the rubble on the way out: a detour takes longer, and most of all one that begins half-way.
int ThroughBarrier()
{
    constexpr int InHaste = 10;
    const auto* mission = MissionController::Current();
    const bool isFleeing = mission && mission->CurrentPhase == MissionController::Phase::Escape && mission->EscapeSeconds() > 0;
    return isFleeing ? InHaste : CraftRoom::DearestStep;
}

/// What closes the way between two of its places, if it is near enough to shoot at.
const ScanTarget* BarrierOn(std::span<const Int3> way, Vec3 from, const CraftRoom& room)
{
    constexpr float InReach = 30; // metres
    const auto shut = std::ranges::find_if(way, [&](Int3 place) { return !room.Fits(place); });
    const bool isNear = shut != way.end() && glm::distance(room.Middle(*shut), from) < InReach;
    return isNear ? BarrierAt(room.Middle(*shut), room.Spacing()) : nullptr;
}

} // namespace

// ---- Leading ------------------------------------------------------------------------------------------------------------

Goal Airways::Lead(Vec3 from, const Goal& goal)
{
    constexpr float LookSeconds = 0.15f, Jump = 7; // metres, which nobody flies meanwhile
    constexpr int Sure = 3;                        // looks: what shows through a grate now and then must not flicker
    if (!current || !goal)
        return goal;
    Way& way = current->WayTo(goal);
    if (!way.map)
        return goal;
    const bool isElsewhere = glm::distance(from, way.from) > Jump;
    if (isElsewhere || Time::Now() >= way.nextLook) {
        way.nextLook = Time::Now() + LookSeconds;
        way.from = from;
        const Goal place = current->Next(*way.map, from, goal);
        if (isElsewhere || place.label == way.place.label || ++way.doubts >= Sure) {
            way.place = place;
            way.doubts = 0;
        }
    }
    return way.place.label == goal.label ? goal : way.place; // a foe in sight moves on between two looks
}

Goal Airways::Next(const WayMap& map, Vec3 from, const Goal& goal)
{
    constexpr size_t Step = 2; // places
    constexpr float Least = 8; // metres: who flies fast circles round a marker that is nearer
    const CraftRoom& room = map.Room();
    const std::vector<Int3> places = WayFrom(from, map);
    if (places.empty())
        return goal;
    const size_t last = places.size() - 1, least = static_cast<size_t>(Least / room.Spacing());
    size_t open = last;
    while (open > 0 && !IsOpenWay(from, room.Middle(places[open])))
        open -= std::min(open, Step);
    const auto behind = std::span(places).subspan(open, std::min(2 * least, last - open));
    if (const ScanTarget* barrier = BarrierOn(behind, from, room)) {
        shotAt = barrier;
        return {barrier->Standing(), "SHOOT THROUGH " + barrier->label, goal.color};
    }
    if (open == last || Sees(from, goal.at))
        return goal;
    return {room.Middle(places[std::clamp(least, open, last)]), "→ " + goal.label, goal.color};
}

bool Airways::Knows(const Goal& goal) { return !current || current->WayTo(goal).map; }

Airways::Way& Airways::WayTo(const Goal& goal)
{
    constexpr float Same = 1, Moved = 4, Another = 8; // metres: what is farther off only has the same name
    auto way = std::ranges::find_if(ways, [&](const Way& known) {
        return glm::distance(known.goal, goal.at) < (known.label == goal.label ? Another : Same);
    });
    if (way == ways.end()) {
        ways.push_back({.label = goal.label, .goal = goal.at});
        way = ways.end() - 1;
    } else if (glm::distance(way->goal, goal.at) > Moved) {
        way->goal = goal.at;
        way->version = 0;
    }
    way->askedAt = Time::Now();
    Renew(*way);
    return *way;
}

void Airways::Renew(Way& way)
{
    constexpr float DrawSeconds = 2; // between two: in a great vault a map takes a core for some hundredths
    if (way.next && way.drawing.IsDone()) {
        Jobs::Schedule([old = std::exchange(way.map, std::move(*way.next))] {}); // to free so much memory halts a thread, too
        way.next = nullptr;
    }
    if (way.next || way.version == version || Time::Now() < way.nextDrawing)
        return;
    way.version = version;
    way.nextDrawing = Time::Now() + DrawSeconds;
    way.next = std::make_shared<std::unique_ptr<const WayMap>>();
    const auto draw = [map = way.next, in = room, goal = way.goal, throughBarrier = ThroughBarrier()] {
        *map = std::make_unique<const WayMap>(in, goal, throughBarrier);
    };
    way.drawing = Jobs::Schedule(draw, {}, Jobs::Priority::Background);
}

// ---- The level ----------------------------------------------------------------------------------------------------------

void Airways::Started()
{
    Bounds region;
    for (const Ref<Voxels::VoxelWorld>& world : Voxels::VoxelScene::StaticSolids)
        if (world)
            region.Add(world->WorldBounds());
    if (region.IsEmpty())
        return;
    room = std::make_shared<CraftRoom>(region, spacing);
    version = 1;
    LookForBarriers(); // the marks of those that an earlier life has broken are about to go out
    current = *this;
}

/// Late, when what was shot away in this frame is no longer solid.
void Airways::LateUpdate()
{
    constexpr int LooksEachFrame = 12;
    constexpr float ForgetSeconds = 20;
    if (!room)
        return;
    const Camera* eye = Camera::Main();
    for (int i = 0; i < LooksEachFrame; ++i) { // shots change what is near, and what they were aimed at
        version += eye && room->LookAgain(eye->Pose().Position());
        version += shotAt && room->LookAgain(shotAt->Position());
    }
    LookForBarriers();
    LookAtDoors();
    std::erase_if(ways, [](const Way& way) { return Time::Now() > way.askedAt + ForgetSeconds; });
}

/// Rubble may come down later, and partners or missiles may break a barrier far from the pilot.
void Airways::LookForBarriers()
{
    const auto lookAt = [&](const ScanTarget& mark) {
        room->Survey(Bounds::Around(mark.Position(), Vec3{AroundMark}));
        ++version;
    };
    for (const Ref<ScanTarget>& mark : ScanTarget::All) {
        if (!IsBarrier(mark) || std::ranges::count(barriers, mark))
            continue;
        barriers.push_back(mark);
        lookAt(*mark);
        room->MarkBarrier(mark->Position(), AroundMark);
    }
    std::erase_if(barriers, [&](const Ref<ScanTarget>& mark) {
        const bool isBroken = mark && !mark->IsEnabled();
        if (isBroken) {
            room->MarkBreach(mark->Position(), AroundBreach);
            lookAt(*mark);
        }
        return isBroken || !mark;
    });
}

/// A keycard opens doors that lie far away.
void Airways::LookAtDoors()
{
    constexpr Vec3 Around{8}; // metres
    const auto open = std::ranges::count_if(KeycardDoor::All, [](const auto& door) { return door && door->OpensForPilot(); });
    if (std::exchange(openDoors, open) == open)
        return;
    for (const Ref<KeycardDoor>& door : KeycardDoor::All)
        if (door)
            room->Survey(Bounds::Around(door->Pose().Position(), Around));
    ++version;
}

} // namespace Korvane::Gameplay
