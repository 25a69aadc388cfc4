#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/facility/DoorPlacement.h"
#include "game/facility/FacilityLighting.h"
#include "game/facility/FacilityShell.h"
#include "game/facility/FacilityStructures.h"
#include "game/facility/PropPlan.h"
#include "game/fortress/FacilityBuilder.h"
#include "game/fortress/SandboxFacilityPlan.h"
#include "game/halls/CathedralBuilder.h"
#include "game/lamps/TrailBeacon.h"
#include "game/pilot/ScanTarget.h"
#include "game/reactor/ReactorCore.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility::FacilityBuilder {

using namespace Gameplay;
using Sandbox::SectorManager;
using Voxels::VoxelWorld;

namespace {

void RegisterSectors(SectorManager& sectors, FacilityLayout& layout)
{
    for (size_t i = 0; i < layout.rooms.size(); ++i) {
        Room& room = layout.rooms[i];
        const bool core = room.type == RoomType::Reactor;
        const std::string name = core ? "Server Core Cathedral" : fmt::format("{} {}", NameOf(room.type), i);
        room.sector = &sectors.Register(name, Bounds{room.box.min, room.box.max}, core ? 40 : 30);
    }
}

/// The guards of each kind of room.
std::vector<UlmecTier> GuardsOf(RoomType type)
{
    using enum UlmecTier;
    switch (type) {
    case RoomType::FuelStorage: return {Scout, Scout};
    case RoomType::ContainmentLab: return {Scout, Stalker};
    case RoomType::HvacShaft: return {Stalker, Stalker};
    case RoomType::EngineRoom: return {Stalker, Sentinel};
    case RoomType::Reactor: return {Stalker, Stalker, Sentinel, Sentinel, Archon};
    default: return {};
    }
}

bool TrySpawnDrone(FacilityLayout& layout, const Room& room, Vec3 place, UlmecTier tier)
{
    constexpr float Air = 0.6f, FromProps = 2.6f, Apart = 6, FromCore = 8;
    if (Physics::Overlaps(place, UlmecEnemyFactory::Radius(tier) + Air, KorvaneLayers::StructureMask) ||
        std::ranges::any_of(room.props,
                            [&](const PropSpec& prop) { return prop.bounds.SquaredDistance(place) < FromProps * FromProps; }) ||
        std::ranges::any_of(layout.drones, [&](Vec3 drone) { return glm::distance(drone, place) < Apart; }) ||
        (layout.hasReactor && glm::distance(layout.reactor, place) < FromCore))
        return false;
    const Vec3 way = place - (room.hasEntry ? room.entry : room.box.Center());
    UlmecEnemyFactory::Build(*room.sector->contentRoot, tier, place, LookRotation({way.x, 0, way.z}));
    layout.drones.push_back(place);
    return true;
}

void PlaceDrones(FacilityLayout& layout, SeededStream& dice)
{
    constexpr int Tries = 18;
    for (const Room& room : layout.rooms) {
        const bool shaft = room.type == RoomType::HvacShaft;
        bool first = true;
        for (const UlmecTier tier : GuardsOf(room.type)) {
            for (int i = 0; i < Tries; ++i) {
                const float x = dice.Fraction(), y = dice.Fraction(), z = dice.Fraction();
                float height = 0.35f + 0.45f * y;
                if (shaft)
                    height = first ? dice.Range(0.28f, 0.48f) : dice.Range(0.6f, 0.82f);
                const Vec3 share{0.15f + 0.7f * x, height, 0.15f + 0.7f * z};
                if (TrySpawnDrone(layout, room, room.box.min + share * room.box.Size(), tier)) {
                    layout.guards += room.type == RoomType::Reactor;
                    break;
                }
            }
            first = false;
        }
    }
}

void PlaceShards(SceneObject& root, const FacilityLayout& layout)
{
    constexpr float Clearance = 0.9f, Search = 5, Height = 0.55f, BesideTheRing = 0.28f;
    for (size_t i = 1; i + 1 < layout.rooms.size(); ++i) {
        const FacilityBox& box = layout.rooms[i].box;
        const bool solidMiddle = box.shape == BoxShape::DonutRing || box.shape == BoxShape::DoubleDonut;
        const Vec3 wanted = box.Center() + box.Size() * Vec3{solidMiddle ? BesideTheRing : 0, Height - 0.5f, 0};
        CodeShard::Spawn(root, VoxelWorld::EnsureOpenAir(wanted, Clearance, Search));
    }
}

void PlaceBeacons(SceneObject& root, FacilityLayout& layout, const VoxelWorld& shell)
{
    constexpr float First = 4, Spacing = 7.5f, Air = 0.3f;
    SceneObject& group = SceneObject::Create("Trail Beacons", root);
    float next = First; // metres ahead on the route
    int index = 0;
    for (size_t i = 0; i + 1 < layout.route.size(); ++i) {
        const Vec3 from = layout.route[i], way = layout.route[i + 1] - from;
        const float length = glm::length(way);
        for (; next <= length; next += Spacing, ++index) {
            const Vec3 at = from + way * (next / length);
            if (shell.ContainsSolidAtWorld(at) || Physics::Overlaps(at, Air, KorvaneLayers::StructureMask))
                continue;
            Sandbox::TrailBeacon::Create(group, at, index, false);
            ++layout.beacons;
        }
        next -= length;
    }
}

} // namespace

FacilityLayout BuildAll(SceneObject& root, int seed)
{
    using namespace SandboxFacilityPlan;
    constexpr int Planet = 1, DenseRoom = 3;
    CodeShard::ResetCounts();
    FacilityLayout layout = Generate(seed);
    VoxelWorld& shell = BuildShell(root, layout);
    SeededStream dice(SeedFor(seed, FurnitureStep));
    SectorManager& sectors = SectorManager::Attach(root);
    FacilityStructures::BuildPlanned(root, layout);
    FacilityProps::PlanRoomProps(layout, dice);
    RegisterSectors(sectors, layout);

    const Room& last = layout.rooms.back();
    const CathedralBuilder::Parts hall =
        CathedralBuilder::Build(*last.sector->contentRoot, layout, last, shell, SeedFor(seed, CathedralStep), true,
                                CathedralBuilder::CathedralVariant::ServerCore);
    layout.reactor = hall.core->Center();
    layout.hasReactor = true;

    const AlarmLamps lamps = FacilityLighting::Place(root, shell, layout, Planet);
    lamps.Add(hall.lamps);
    layout.lights = static_cast<int>(lamps.Count());
    for (Room& room : layout.rooms)
        if (&room != &last && !room.props.empty())
            room.sector->SetPopulate([room, lamps](SceneObject& content) { FacilityProps::PopulateRoom(content, room, lamps); });
    PlaceDrones(layout, dice);
    PlaceForDenseRooms(root, layout, sectors, DenseRoom, shell);
    PlaceShellDoorLights(root, shell, layout);
    const Camera* eye = Camera::Main();
    sectors.RefreshNow(eye ? eye->Pose().Position() : SpawnPosition);

    PlaceShards(root, layout);
    PlaceBeacons(root, layout, shell);
    if (layout.hasGrate)
        ScanTarget::Create(SceneObject::Create("Scan Targets", root), layout.grateCenter, ScanKind::WeakWall, "GRATE")
            .WatchBarrier(shell, 1, 0.6f);
    ExitPortal& portal = ExitPortal::Create(root, PortalPosition, Forward, 1.5f);
    layout.portal = PortalPosition;
    root.Add<MissionController>().Init(hall.core, &portal, lamps, static_cast<int>(layout.drones.size()),
                                       std::max(75.0f, layout.pathLength / 6 + 35), "FACILITY");
    return layout;
}

} // namespace Korvane::Facility::FacilityBuilder
