#include "game/cockpit/NavRadar.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/FacilityKeycard.h"
#include "game/campaign/KeycardDoor.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/common/Focus.h"
#include "game/controls/Pad.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScanTarget.h"
#include "game/props/VolatileProp.h"

namespace Korvane::Gameplay {
namespace {

constexpr float RefreshSeconds = 0.08f; // between two looks at the surroundings, and two pictures of them
constexpr float DefaultRange = 130, VaultRange = 175;

struct Waypoint {
    Goal next;
    float reportedAt = -10; ///< unscaled
};
Waypoint waypoint;

} // namespace

// ---- Where to go --------------------------------------------------------------------------------------------------------

void NavRadar::ReportWaypoint(const Goal& next) { waypoint = {next, Time::Unscaled()}; }
void NavRadar::ResetStatics() { waypoint = {}; }
static const Hooks::Anew atLoad(NavRadar::ResetStatics);

Goal NavRadar::Objective()
{
    constexpr float Fresh = 0.25f;
    if (Time::Unscaled() - waypoint.reportedAt < Fresh)
        return waypoint.next;
    const auto* mission = MissionController::Current();
    if (!mission || mission->IsOver())
        return {};
    return {mission->ObjectivePosition(), mission->ObjectiveLabel(),
            mission->CurrentPhase == MissionController::Phase::Escape ? ExitPortal::Green : HoloCanvas::Gold};
}

// ---- Each frame ---------------------------------------------------------------------------------------------------------

void NavRadar::Started()
{
    cam = Object().Get<Camera>();
    vitals = Object().GetInParents<PlayerVitals>();
    if (!vitals)
        return;
    for (auto* turn : {&vitals->Died, &vitals->Revived}) // a pilot may revive in another level
        turn->Add(*this, [this] {
            explorer.Reset();
            cachedSliceTex.reset();
        });
}

void NavRadar::Disabled() { Focus::Take(Focus::Map, false); }

void NavRadar::ReadInput()
{
    constexpr float Step = 20, WheelStep = 14, Least = 50, Most = 240;
    const Controls::PadState pad = Controls::Pad::State();
    if (Input::Pressed(Key::N))
        shown = !shown;
    if (Input::Pressed(Key::M) || pad.Pressed(Controls::PadButton::View))
        fullScreen = !fullScreen;
    Focus::Take(Focus::Map, fullScreen);
    if (!fullScreen)
        return;
    if (Input::Pressed(Key::LeftBracket) || pad.Pressed(Controls::PadButton::Up))
        fullRange -= Step;
    if (Input::Pressed(Key::RightBracket) || pad.Pressed(Controls::PadButton::Down))
        fullRange += Step;
    if (const float wheel = Input::Wheel(); std::abs(wheel) > 0.1f)
        fullRange -= std::copysign(WheelStep, wheel);
    fullRange = std::clamp(fullRange, Least, Most);
}

void NavRadar::Update()
{
    if (Focus::Has(Focus::Menu))
        return;
    if (!Focus::InMenu())
        ReadInput();
    if (!cam || (vitals && vitals->Dead()))
        return;
    if (!autoVaultRangeApplied && !AnchorKey::Active.empty() && fullRange == DefaultRange) {
        fullRange = VaultRange; // anchor keys lie far apart
        autoVaultRangeApplied = true;
    }

    explorer.SampleLineOfSight(cam->Pose());
    const float now = Time::Unscaled(), range = fullScreen ? fullRange : cornerRange;
    if (now >= nextSpotAt) {
        nextSpotAt = now + RefreshSeconds;
        UpdateEntitySpotting();
    }
    if ((shown || fullScreen) && (now >= nextSliceAt || slice.range != range)) {
        nextSliceAt = now + RefreshSeconds;
        slice = ChartOf(range);
        cachedSliceTex = explorer.UpdateSliceTexture(slice.ship, slice.ahead, slice.range);
    }
}

bool NavRadar::IsRecentlyScanned(const Component& c)
{
    const auto* scan = c.Object().Get<ScanTarget>();
    return scan && scan->RevealedAt > 0;
}

void NavRadar::UpdateEntitySpotting()
{
    const Vec3 eye = cam->Pose().Position(), ahead = cam->Pose().Forward();
    const auto look = [&](const Component& thing, Vec3 at, bool known = false) {
        if (explorer.IsSpotted(thing))
            return;
        if (known || IsRecentlyScanned(thing))
            explorer.MarkSpotted(thing);
        else
            explorer.CheckEntityVisibility(eye, ahead, thing, at);
    };
    const auto lookAtAll = [&](const auto& things) {
        for (const auto& thing : things)
            if (thing)
                look(*thing, thing->Pose().Position());
    };
    for (const Ref<VoxelDroneAI>& drone : VoxelDroneAI::Active)
        if (drone && !drone->IsDead())
            look(*drone, drone->Center(), drone->IsAlerted());
    for (const Ref<UlmecSpawnerBeacon>& beacon : UlmecSpawnerBeacon::All)
        if (beacon && beacon->Current() != UlmecSpawnerBeacon::State::Broken)
            look(*beacon, beacon->Face());
    lookAtAll(AnchorKey::Active);
    lookAtAll(FacilityKeycard::Active);
    lookAtAll(CodeShard::Active);
    lookAtAll(KeycardDoor::Active);
    lookAtAll(SectorGate::Active);
    lookAtAll(Facility::VolatileProp::All);
}

// ---- The level from above -----------------------------------------------------------------------------------------------

NavRadar::Chart NavRadar::ChartOf(float range) const
{
    const Transform& eye = cam->Pose();
    Vec3 ahead = eye.Forward();
    if (ahead.x * ahead.x + ahead.z * ahead.z < 0.0001f) // straight up or down: the way that the nose came from
        ahead = eye.Up() * (ahead.y < 0 ? 1.0f : -1.0f);
    return {eye.Position(), Normalised({ahead.x, 0, ahead.z}), range};
}

Vec2 NavRadar::Chart::Place(Vec3 world) const
{
    const Vec3 way = (world - ship) / range;
    return {way.x * ahead.z - way.z * ahead.x, way.x * ahead.x + way.z * ahead.z};
}

Vec3 NavRadar::Chart::World(Vec2 place) const { return ship + range * (place.x * Vec3{ahead.z, 0, -ahead.x} + place.y * ahead); }

} // namespace Korvane::Gameplay
