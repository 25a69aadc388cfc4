#include "game/sectors/SectorAlarmManager.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "engine/render/ShaderValues.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/CollapseBudget.h"
#include "game/common/LevelInfo.h"
#include "game/common/Notices.h"
#include "game/lamps/FacilityLight.h"
#include "game/pilot/PlayerVitals.h"
#include "game/sectors/ISectorGuard.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Sandbox {
namespace {

constexpr float NearestSectorWithin = 24;
constexpr Vec3 NeighbourReach{11, 5, 11}; // sectors whose boxes lie this near take part
constexpr float ZoneMargin = 2.5f;
constexpr Vec3 BoxFarFromSectors{30, 18, 30}; // half sizes of a zone of its own
constexpr Vec3 BoxWithoutSectors{36, 20, 36};
constexpr Color CalmColor{0.28f, 0.96f, 0.72f, 1};
constexpr std::string_view AlarmMark = "sector alarm"; // under this name a zone holds its lamps

Ref<SectorAlarmManager> instance;

/// Whether any guard is left that keeps the alarm up.
bool IsHeld(const Bounds& zone)
{
    return std::ranges::any_of(FindAll<ISectorGuard>(),
                               [&](const ISectorGuard* guard) { return guard->HoldsAlarm() && zone.Contains(guard->Center()); });
}

/// Whether all is calm: nobody hunts the pilot from elsewhere, no spire comes down, and no reactor is about to go up.
bool IsCalm()
{
    return !LevelInfo::Current().isEscaping && !Gameplay::CollapseBudget::IsHeavyCollapseActive() &&
           std::ranges::none_of(FindAll<ISectorGuard>(), &ISectorGuard::IsAlerted);
}

} // namespace

// ---- The one manager of a level -------------------------------------------------------------------------------------

void SectorAlarmManager::ResetStatics()
{
    instance = nullptr;
    ShaderGlobals().Set("_KvnAlertCount", 0);
}
static const Hooks::Anew atLoad(SectorAlarmManager::ResetStatics);

void SectorAlarmManager::Enabled() { instance = this; }

void SectorAlarmManager::Disabled()
{
    if (instance == this)
        ResetStatics(); // its level goes; the next one begins in calm
}

bool SectorAlarmManager::RaiseAlarm(Vec3 originPos, Vec3 threatPos)
{
    if (!instance) {
        auto* sectors = FindFirst<SectorManager>();
        SceneObject* parent = sectors ? &sectors->Object() : Voxels::VoxelWorld::FragmentParent.Get(); // ends with the level
        SceneObject::Create("Sector Alarm Manager", parent).Add<SectorAlarmManager>();
    }
    return instance->TriggerAlarm(originPos, threatPos);
}

bool SectorAlarmManager::IsPositionAlerted(Vec3 pos)
{
    return instance &&
           std::any_of(instance->zones.begin(), instance->zones.end(), [&](auto& zone) { return zone.bounds.Contains(pos); });
}

bool SectorAlarmManager::IsSectorAlerted(const SectorManager::Sector* sector)
{
    return instance && sector &&
           std::any_of(instance->zones.begin(), instance->zones.end(), [&](auto& zone) { return zone.sector == sector; });
}

bool SectorAlarmManager::AnyAlerted() { return instance && !instance->zones.empty(); }

std::vector<Vec3> SectorAlarmManager::Standing()
{
    std::vector<Vec3> places;
    if (instance)
        std::ranges::transform(instance->zones, std::back_inserter(places), &AlertZoneEntry::origin);
    return places;
}

// ---- Raising --------------------------------------------------------------------------------------------------------

bool SectorAlarmManager::TriggerAlarm(Vec3 originPos, Vec3 threatPos)
{
    const size_t before = zones.size();
    auto* manager = FindFirst<SectorManager>();
    const bool hasSectors = manager && manager->SectorCount() > 0;
    if (!hasSectors || !RaiseSectors(*manager, originPos))
        if (!IsPositionAlerted(originPos))
            AddZone(nullptr, Bounds::Around(originPos, hasSectors ? BoxFarFromSectors : BoxWithoutSectors), originPos);
    if (zones.size() == before)
        return false;

    for (const auto& lamp : Facility::FacilityLight::All) {
        Light* light = lamp && lamp->IsActive() ? lamp->Object().Get<Light>() : nullptr;
        if (!light)
            continue;
        const auto zone = std::find_if(zones.begin() + before, zones.end(),
                                       [&](auto& z) { return z.bounds.Contains(light->Pose().Position()); });
        if (zone != zones.end())
            TrackLight(*zone, *light);
    }
    UploadShaderZones();
    KorvaneAudio::Play2D(SoundId::EnemyAlert);
    WarnDrones(threatPos);
    Raised(originPos);
    return true;
}

/// Alerts the sector nearest to the alarm and its neighbours; false when none is near.
bool SectorAlarmManager::RaiseSectors(SectorManager& manager, Vec3 originPos)
{
    const SectorManager::Sector* origin = nullptr;
    float nearest = NearestSectorWithin * NearestSectorWithin;
    for (const auto& sector : manager.Sectors())
        if (const float distance = sector->bounds.SquaredDistance(originPos); distance <= nearest) {
            nearest = distance;
            origin = sector.get();
        }
    if (!origin)
        return false;
    const Bounds near{origin->bounds.min - NeighbourReach, origin->bounds.max + NeighbourReach};
    for (const auto& sector : manager.Sectors()) {
        if ((sector.get() != origin && !near.Touches(sector->bounds)) || IsSectorAlerted(sector.get()))
            continue;
        AlertZoneEntry* zone = AddZone(sector.get(), sector->bounds.Grown(ZoneMargin), originPos);
        if (zone && sector->contentRoot)
            for (Light* light : sector->contentRoot->AllInChildren<Light>(true))
                TrackLight(*zone, *light);
    }
    return true;
}

SectorAlarmManager::AlertZoneEntry* SectorAlarmManager::AddZone(const SectorManager::Sector* sector, const Bounds& bounds,
                                                                Vec3 originPos)
{
    if (zones.size() >= MaxZones)
        return nullptr;
    return &zones.emplace_back(AlertZoneEntry{sector, bounds, originPos, Time::Now(), {}});
}

void SectorAlarmManager::TrackLight(AlertZoneEntry& entry, Light& light)
{
    for (const auto& zone : zones)
        if (std::find(zone.lights.begin(), zone.lights.end(), &light) != zone.lights.end())
            return;
    const SceneObject& object = light.Object();
    const auto* guard = object.GetInParents<ISectorGuard>();
    if (object.Name() != "Prop Glow" && !(guard && guard->KeepsItsLamps()) && !object.GetInParents<Gameplay::PlayerVitals>())
        entry.lights.push_back(light);
}

void SectorAlarmManager::WarnDrones(Vec3 threatPos) const
{
    for (ISectorGuard* guard : FindAll<ISectorGuard>())
        if (guard->HoldsAlarm() && IsPositionAlerted(guard->Center()))
            guard->OnSectorAlarm(threatPos);
}

void SectorAlarmManager::UploadShaderZones() const
{
    ShaderGlobals().Set("_KvnAlertCount", static_cast<int>(zones.size()));
    if (zones.empty())
        return;
    std::vector<Vec4> min(MaxZones), max(MaxZones);
    for (size_t i = 0; i < zones.size(); ++i) {
        min[i] = Vec4(zones[i].bounds.min, 0);
        max[i] = Vec4(zones[i].bounds.max, 0);
    }
    ShaderGlobals().Set("_KvnAlertMin", std::move(min));
    ShaderGlobals().Set("_KvnAlertMax", std::move(max));
}

// ---- While it lasts -------------------------------------------------------------------------------------------------

void SectorAlarmManager::Update()
{
    if (zones.empty())
        return;
    Pulse();
    if (Time::Now() >= nextClearCheck) {
        nextClearCheck = Time::Now() + 1;
        LiftQuietZones();
    }
}

void SectorAlarmManager::Pulse()
{
    const float pulse = 0.72f + 0.28f * std::sin(4.5f * Time::Now());
    for (const auto& zone : zones)
        for (const auto& light : zone.lights)
            if (light)
                light->Override(AlarmMark, AlarmRed, pulse * light->intensity);
}

void SectorAlarmManager::LiftQuietZones()
{
    const size_t lifted = std::erase_if(zones, [](AlertZoneEntry& zone) {
        if (Time::Now() - zone.raisedAt < LeastAlertSeconds || IsHeld(zone.bounds))
            return false;
        for (const auto& light : zone.lights)
            if (light)
                light->Release(AlarmMark);
        return true;
    });
    if (lifted == 0)
        return;
    UploadShaderZones();
    if (IsCalm())
        Notices::Post("SECTOR CLEAR · ALERT LIFTED", CalmColor);
}

} // namespace Korvane::Sandbox
