#include "game/fortress/GeneratedFacilityBuilder.h"

#include "engine/render/Camera.h"
#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/campaign/WeaponPickup.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/facility/DoorPlacement.h"
#include "game/facility/FacilityAbstraction.h"
#include "game/facility/FacilityLighting.h"
#include "game/facility/FacilityShell.h"
#include "game/facility/FacilityStructures.h"
#include "game/facility/PropPlan.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/FacilityFurnisher.h"
#include "game/fortress/FortressPlan.h"
#include "game/fortress/GeneratedLayout.h"
#include "game/halls/CathedralBuilder.h"
#include "game/halls/GiantHallBuilder.h"
#include "game/halls/HallAtmosphere.h"
#include "game/halls/HallCore.h"
#include "game/pilot/CampaignRunState.h"
#include "game/pilot/ScanTarget.h"
#include "game/reactor/ReactorCore.h"
#include "game/sectors/TrailBeacon.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using namespace Gameplay;
using FacilityBuilder::FacilityLayout, FacilityBuilder::Room, FacilityBuilder::RoomType;
using Sandbox::SectorManager;
using Voxels::VoxelWorld;

namespace {

constexpr const char* BossId = "FACILITY_CPU";

bool IsCpuDefeated()
{
    const auto* run = CampaignRunState::Instance();
    return run && run->defeatedBosses.contains(BossId);
}

/// How near the pilot must be for a room to wake: great ones are seen from further away.
float WakeMargin(const Room& room)
{
    if (room.machineHall)
        return 32;
    switch (room.type) {
    case RoomType::GiantHall: return 40;
    case RoomType::Reactor: return 38;
    case RoomType::HvacShaft: return 28;
    default: return 22;
    }
}

/// Builds one facility, step by step; each finds what those before it have made.
class Construction {
public:
    Construction(SceneObject& root, int seed, int sector, int campaignPlanet)
        : root(root), seed(seed), sector(sector), planet(campaignPlanet), plan(GeneratedLayout::Generate(seed, sector)),
          dice(PairHash(static_cast<uint32_t>(seed), static_cast<uint32_t>(sector) * 977 + 5)),
          layout(FortressPlan::Make(plan, dice, weakWalls)), shell(FacilityBuilder::BuildShell(root, layout)),
          sectors(SectorManager::Attach(root))
    {
    }

    FacilityLayout Build()
    {
        RegisterSectors();
        FinishGiantHall();
        FacilityProps::PlanRoomProps(layout, dice);
        FacilityStructures::BuildPlanned(root, layout);
        FacilityAbstraction::BuildIntrusions(root, layout, sector, static_cast<uint32_t>(seed));
        BuildCathedral();
        Furnish();
        LayTrail();
        MarkTargets();
        const Camera* eye = Camera::Main();
        sectors.RefreshNow(eye ? eye->Pose().Position() : CampaignFacilityBuilder::SpawnPosition);
        layout.movedFromStart = HideFromStart(root, layout, CampaignFacilityBuilder::SpawnPosition);
        constexpr int DenseRoom = 3;
        PlaceForDenseRooms(root, layout, sectors, DenseRoom, shell);
        PlaceShellDoorLights(root, shell, layout);
        AddGateToHub();
        AddGateToGauntlet();
        if (core)
            BeginMission();
        return std::move(layout);
    }

private:
    const Room& Chamber() const { return layout.rooms[plan.cpu]; }
    const char* CoreLabel() const { return CathedralBuilder::VariantLabel(Variant()); }

    /// What stands in the cathedral changes with every sector of a planet, and from planet to planet.
    CathedralBuilder::CathedralVariant Variant() const
    {
        constexpr int First[] = {0, 0, 2, 3};
        return static_cast<CathedralBuilder::CathedralVariant>((First[std::clamp(planet, 0, 3)] + sector - 1) % 4);
    }

    void RegisterSectors()
    {
        for (size_t i = 0; i < layout.rooms.size(); ++i) {
            Room& room = layout.rooms[i];
            room.sector = &sectors.Register(fmt::format("{} {}", FacilityBuilder::NameOf(room.type), i),
                                            Bounds{room.box.min, room.box.max}, WakeMargin(room));
        }
    }

    void FinishGiantHall()
    {
        constexpr float MouthHalfWidth = 5;
        if (plan.giant < 0)
            return;
        const FacilityBox& hall = layout.rooms[plan.giant].box;
        std::vector<Vec3> mouths;
        for (const GenLink& link : plan.links)
            if (link.a == plan.giant || link.b == plan.giant)
                mouths.push_back(FortressPlan::Mouth(hall, link));
        GiantHallBuilder::Seal(shell, hall, mouths, MouthHalfWidth);
        HallAtmosphere::Create(root, hall);
        HallCore::Create(root, shell, hall);
    }

    void BuildCathedral()
    {
        const CathedralBuilder::Parts parts =
            CathedralBuilder::Build(*Chamber().sector->contentRoot, layout, Chamber(), shell,
                                    FortressPlan::BalconySeed(seed, sector), !IsCpuDefeated(), Variant());
        core = parts.core;
        if (core) {
            layout.reactor = core->Center();
            layout.hasReactor = true;
        }
        lamps = FacilityLighting::Place(root, shell, layout, std::max(planet, 1));
        lamps.Add(parts.lamps);
        layout.lights = static_cast<int>(lamps.Count());
    }

    void Furnish()
    {
        const int toughness = planet < 1 ? 0 : std::min(sector + planet - 1, 3);
        FacilityFurnisher furnisher({root, plan, layout, shell, lamps, toughness}, dice);
        furnisher.PlaceLocks();
        for (const Room& room : layout.rooms)
            if (room.type != RoomType::Reactor && !room.props.empty())
                room.sector->SetPopulate(
                    [room, lamps = lamps](SceneObject& content) { FacilityProps::PopulateRoom(content, room, lamps); });
        furnisher.FurnishRooms();
        if (!IsCpuDefeated())
            furnisher.GuardCpu();
    }

    /// A beacon in every doorway of the main way.
    void LayTrail()
    {
        constexpr float Height = 4, BesideDoor = 1.8f;
        SceneObject& trail = SceneObject::Create("Trail Beacons", root);
        for (size_t i = 0; i + 1 < plan.path.size(); ++i) {
            const auto link = std::ranges::find_if(
                plan.links, [&](const GenLink& link) { return link.a == plan.path[i] && link.b == plan.path[i + 1]; });
            if (link == plan.links.end())
                continue;
            const int axis = link->Axis();
            Vec3 place = link->doorCenter;
            place.y = link->corridor.min.y + Height;
            if (shell.ContainsSolidAtWorld(place))
                place[axis] += layout.rooms[link->a].box.Center()[axis] < place[axis] ? -BesideDoor : BesideDoor;
            Sandbox::TrailBeacon::Create(trail, place, static_cast<int>(i), false);
            ++layout.beacons;
        }
    }

    void MarkTargets()
    {
        SceneObject& markers = weakWalls.Mark(root, shell);
        if (core)
            ScanTarget::Create(markers, core->Center(), ScanKind::Objective, CoreLabel());
    }

    void AddGateToHub()
    {
        CampaignSpawnPoint::Create(root, "from_hub", CampaignFacilityBuilder::SpawnPosition, NoTurn);
        SectorGate::Create(
            root, {0, 3.5f, -8.6f}, Forward, "CampaignHub", "SURFACE DROP-SHIP HUB", 0, "from_facility", true,
            [] {
                const auto* run = CampaignRunState::Instance();
                return !VoxelDroneAI::AnyInCombat() &&
                       (UnlockAllDoorsForTesting || (run && (run->keycards.contains(KeycardColor::Blue) || IsCpuDefeated())));
            },
            "SEALED DURING EARLY COMBAT")
            .radius = 2.4f;
    }

    void AddGateToGauntlet()
    {
        const FacilityBox& exit = layout.rooms[plan.exit].box;
        const float middle = exit.Center().x;
        CampaignSpawnPoint::Create(root, "from_gauntlet_return", {middle, exit.min.y + 4, exit.min.z + 4.5f}, AngleAxis(180, Up));
        SectorGate::Create(
            root, {middle, exit.min.y + 4.5f, exit.max.z - 2.5f}, Forward, "CampaignGauntlet",
            "BREACH GAUNTLET · ANCIENT FUSION CORE", 0, "from_facility_cpu", false,
            [reactor = Ref<ReactorCore>(core)] { return !reactor || reactor->IsDestroyed || IsCpuDefeated(); },
            fmt::format("DESTROY {} TO UNLOCK", CoreLabel()))
            .noReturn = true;
    }

    void BeginMission()
    {
        core->Destroyed.Add([level = Ref<SceneObject>(root), label = std::string(CoreLabel())](ReactorCore& destroyed) {
            CampaignRunState& run = CampaignRunState::Ensure();
            run.Active = true;
            run.defeatedBosses.insert(BossId);
            WeaponPickup::GiveBossReward(BossId, level.Get(), destroyed.Center());
            run.Notify(label + " DESTROYED · BREACH GAUNTLET GATE OPEN AT NORTH WALL", ExitPortal::Green);
            if (auto* pilot = FindFirst<PlayerVitals>())
                run.SaveCheckpointHere(&pilot->Object(), {});
        });
        const std::string name = planet <= 0 ? fmt::format("SECTOR {:02} UNCHARTED FACILITY", sector)
                                             : fmt::format("SECTOR {:02} FACILITY", 3 * planet + sector - 3);
        root.Add<MissionController>().Init(core, nullptr, lamps, static_cast<int>(layout.drones.size()), 0, name);
    }

    SceneObject& root;
    const int seed, sector, planet;
    const GenLevel plan;
    SeededStream dice;
    WeakWalls weakWalls;
    FacilityLayout layout;
    VoxelWorld& shell;
    SectorManager& sectors;
    AlarmLamps lamps;
    ReactorCore* core = nullptr; ///< none where it was destroyed before
};

} // namespace

int GeneratedFacilityBuilder::LevelSeed(int planetSeed, int bootSeed)
{
    return static_cast<int>(PairHash(static_cast<uint32_t>(planetSeed), static_cast<uint32_t>(bootSeed)) % 0x7FFFFFFE + 1);
}

int GeneratedFacilityBuilder::CampaignSeed(int planet)
{
    constexpr int WithoutRun = 20261214;
    auto* run = CampaignRunState::Instance();
    return LevelSeed(run ? run->RunSeed() : WithoutRun, planet);
}

FacilityLayout GeneratedFacilityBuilder::BuildAll(SceneObject& root, int seed, int sector, int campaignPlanet)
{
    return Construction(root, seed, sector, campaignPlanet).Build();
}

} // namespace Korvane::Facility
