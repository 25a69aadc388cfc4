#include "game/cockpit/NavRadar.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/DroneWreck.h"
#include "game/campaign/FacilityKeycard.h"
#include "game/campaign/KeycardDoor.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/campaign/WeaponPickup.h"
#include "game/cockpit/CockpitHud.h"
#include "game/enemies/FusionCoreBoss.h"
#include "game/enemies/HiveMotherBoss.h"
#include "game/enemies/UlmecArchon.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/props/VolatileProp.h"
#include "game/run/CampaignRunState.h"

namespace Korvane::Gameplay {
namespace {

using Canvas = HoloCanvas;
using Beacon = UlmecSpawnerBeacon;
using Facility::VolatileProp;

constexpr float SameStorey = 6, DronesWithin = 18, LadderWithin = 30; // metres up and down
constexpr float OtherStorey = 0.35f;                                  // how strongly drones show there

bool IsUncollected(const Ref<AnchorKey>& key) { return key && key->IsWanted(); }

} // namespace

// ---- What counts --------------------------------------------------------------------------------------------------------

std::string NavRadar::ShortAnchorKeyLabel(const std::string& label)
{
    for (const char* place : {"UPPER", "MID", "LOWER", "HIVE"})
        if (label.find(place) != std::string::npos)
            return std::string(place) + " KEY";
    if (const size_t anchor = label.find(" ANCHOR KEY"); anchor != std::string::npos)
        return label.substr(0, anchor) + " KEY";
    return label.empty() ? "KEY" : label;
}

bool NavRadar::IsBoss(const VoxelDroneAI& ai)
{
    const SceneObject& object = ai.Object();
    return object.Get<FusionCoreBoss>() || object.Get<HiveMotherBoss>() || object.Get<UlmecArchon>();
}

template <class T, class F> void NavRadar::EachSpotted(const std::vector<Ref<T>>& all, F&& visit) const
{
    for (const Ref<T>& one : all)
        if (one && explorer.IsSpotted(*one))
            visit(*one);
}

/// The live ones that the pilot knows of. `visit` also gets a phase, so that they don't blink as one.
template <class F> void NavRadar::EachDrone(float shipY, float within, F&& visit) const
{
    float phase = 10 * Time::Now();
    for (const Ref<VoxelDroneAI>& drone : VoxelDroneAI::Active) {
        ++phase;
        if (drone && !drone->IsDead() && (drone->IsAlerted() || explorer.IsSpotted(*drone)) &&
            std::abs(drone->Center().y - shipY) <= within)
            visit(*drone, phase);
    }
}

// ---- On the disc --------------------------------------------------------------------------------------------------------

void NavRadar::FindDiscContacts()
{
    constexpr float PickupsWithin = 28;
    const Vec3 ship = cam->Pose().Position();
    contacts.clear();
    const auto add = [&](const Component& thing, float size, Color color, bool toRim = false) {
        contacts.push_back({thing.Pose().Position(), Symbol::Diamond, size, color, toRim});
    };
    EachSpotted(KeycardDoor::Active,
                [&](const KeycardDoor& door) { add(door, 5, Canvas::Fade(Canvas::Blue, door.IsUnlocked() ? 0.35f : 0.9f)); });
    for (const Ref<SectorGate>& gate : SectorGate::Active)
        if (gate && AnchorKey::LiesBehind(*gate))
            add(*gate, 8, SectorGate::Open, true);
        else if (gate && explorer.IsSpotted(*gate))
            add(*gate, 7, Canvas::Fade(Canvas::Bright, gate->IsDeactivated() ? 0.3f : 0.9f));
    EachSpotted(VolatileProp::All, [&](const VolatileProp& prop) {
        if (!prop.Spent())
            add(prop, 4, Canvas::Fade(Canvas::Blue, 0.7f));
    });
    EachSpotted(FacilityKeycard::Active, [&](const FacilityKeycard& card) { add(card, 8, Canvas::Gold); });
    for (const Ref<AnchorKey>& key : AnchorKey::Active)
        if (IsUncollected(key))
            add(*key, 8.5f, Canvas::Gold, true);
    EachSpotted(CodeShard::Active, [&](const CodeShard& shard) { add(shard, 6, Canvas::Bright); });
    EachSpotted(Beacon::All, [&](const Beacon& beacon) {
        if (beacon.Current() != Beacon::State::Broken)
            contacts.push_back({beacon.Face(), Symbol::Diamond, 8, VoxelDroneAI::UlmecPurple});
    });
    for (const Ref<WeaponPickup>& pickup : WeaponPickup::All)
        if (pickup && (glm::distance(pickup->Pose().Position(), ship) < PickupsWithin || IsRecentlyScanned(*pickup)))
            add(*pickup, 6.5f, WeaponPickup::ColorOf(pickup->loot));
    for (const Ref<DroneWreck>& wreck : DroneWreck::All)
        if (wreck)
            add(*wreck, 9, DroneWreck::Beacon, true);
    EachDrone(ship.y, DronesWithin, [&](const VoxelDroneAI& drone, float phase) {
        const Vec3 at = drone.Center();
        const float strength = std::abs(at.y - ship.y) <= SameStorey ? 1 : OtherStorey;
        contacts.push_back({at, Symbol::Triangle, IsBoss(drone) ? 13.0f : 9.0f,
                            drone.IsAlerted() ? Canvas::Fade(Canvas::Red, strength * (0.7f + 0.3f * std::sin(phase)))
                                              : Canvas::Fade(Canvas::Bright, 0.8f * strength)});
    });
}

// ---- On the map ---------------------------------------------------------------------------------------------------------

void NavRadar::FindMapContacts()
{
    constexpr Color Dead{0.45f, 0.48f, 0.52f, 0.45f}, Open{0.28f, 0.96f, 0.86f, 0.92f}, Shut{1, 0.32f, 0.25f, 0.82f};
    constexpr Color Volatile{0.28f, 0.94f, 1, 0.85f}, Shard{0.45f, 0.95f, 1, 0.92f}, Calm{0.7f, 0.74f, 0.78f, 0.74f},
        Alert{1, 0.16f, 0.14f, 0.96f};
    const Vec3 ship = cam->Pose().Position();
    contacts.clear();
    const auto add = [&](const Component& thing, Symbol symbol, float size, Color color, bool toRim = false) {
        contacts.push_back({thing.Pose().Position(), symbol, size, color, toRim});
    };
    EachSpotted(KeycardDoor::Active, [&](const KeycardDoor& door) {
        add(door, Symbol::Slab, 3.2f,
            Canvas::Fade(FacilityKeycard::ColorOf(door.requiredColor), door.IsUnlocked() ? 0.3f : 0.85f));
    });
    EachSpotted(SectorGate::Active, [&](const SectorGate& gate) {
        if (!AnchorKey::LiesBehind(gate))
            add(gate, Symbol::Ring, 5.5f, gate.IsDeactivated() ? Dead : gate.IsOpen() ? Open : Shut);
    });
    EachSpotted(VolatileProp::All, [&](const VolatileProp& prop) {
        if (!prop.Spent())
            add(prop, Symbol::Ring, 3.2f, Volatile);
    });
    float phase = 6 * Time::Now();
    EachSpotted(Beacon::All, [&](const Beacon& beacon) {
        ++phase;
        const float light = beacon.Current() == Beacon::State::Active ? 0.65f + 0.35f * std::sin(phase) : 0.78f;
        if (beacon.Current() != Beacon::State::Broken)
            contacts.push_back({beacon.Face(), Symbol::Slab, 4, Canvas::Fade(VoxelDroneAI::UlmecPurple, light)});
    });
    EachSpotted(FacilityKeycard::Active, [&](const FacilityKeycard& card) { add(card, Symbol::Diamond, 4.5f, card.KeyColor()); });
    EachSpotted(CodeShard::Active, [&](const CodeShard& shard) { add(shard, Symbol::Diamond, 3.8f, Shard); });
    for (const Ref<DroneWreck>& wreck : DroneWreck::All)
        if (wreck)
            add(*wreck, Symbol::Diamond, 6, DroneWreck::Beacon, true);
    EachDrone(ship.y, DronesWithin, [&](const VoxelDroneAI& drone, float blink) {
        const Vec3 at = drone.Center();
        const float strength = std::abs(at.y - ship.y) <= SameStorey ? 1 : OtherStorey, size = IsBoss(drone) ? 7.5f : 4.5f;
        if (drone.IsAlerted())
            contacts.push_back({at, Symbol::Triangle, size, Canvas::Fade(Alert, strength * (0.55f + 0.45f * std::sin(blink)))});
        else
            contacts.push_back({at, Symbol::Square, 0.55f * size, Canvas::Fade(Calm, strength)});
    });
    if (const Goal objective = Objective())
        contacts.push_back({objective.at, Symbol::Diamond, 6, objective.color, true});
}

// ---- By height ----------------------------------------------------------------------------------------------------------

const std::vector<NavRadar::StoreyMark>& NavRadar::StoreyMarks(float shipY)
{
    storeyMarks.clear();
    const auto mark = [&](StoreyKind kind, Vec3 at, Color color) {
        const float height = at.y - shipY;
        storeyMarks.push_back({kind, height, Canvas::Fade(color, StoreyAlpha(height))});
    };
    EachSpotted(KeycardDoor::Active, [&](const KeycardDoor& door) {
        if (!door.IsUnlocked())
            mark(StoreyKind::Door, door.Pose().Position(), FacilityKeycard::ColorOf(door.requiredColor));
    });
    EachSpotted(FacilityKeycard::Active,
                [&](const FacilityKeycard& card) { mark(StoreyKind::Key, card.Pose().Position(), card.KeyColor()); });
    for (const Ref<AnchorKey>& key : AnchorKey::Active)
        if (IsUncollected(key))
            mark(StoreyKind::Key, key->Pose().Position(), Canvas::Gold);
    for (const Ref<SectorGate>& gate : SectorGate::Active)
        if (gate && AnchorKey::LiesBehind(*gate))
            mark(StoreyKind::Key, gate->Pose().Position(), SectorGate::Open);
    EachDrone(shipY, LadderWithin, [&](const VoxelDroneAI& drone, float) {
        mark(StoreyKind::Enemy, drone.Center(), drone.IsAlerted() ? Canvas::Red : Canvas::Bright);
    });
    if (const Goal objective = Objective())
        mark(StoreyKind::Objective, objective.at, objective.color);
    return storeyMarks;
}

} // namespace Korvane::Gameplay
