#include "game/props/FacilityProps.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "game/common/KorvaneLayers.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/power/FacilityEmergency.h"
#include "game/props/PropShapes.h"
#include "game/props/VolatileProp.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using Voxels::VoxelType, Voxels::VoxelWorld;

namespace {

constexpr Color Amber{1, 0.56f, 0.18f, 1}, Cyan{0.28f, 0.9f, 1, 1}, Emerald{0.25f, 1, 0.62f, 1}, Teal{0.24f, 0.86f, 0.94f, 1};

struct KindOfProp {
    const char* name;
    Int3 size;                ///< cells
    bool holdsEnergy = false; ///< blows up
    bool dimmed = false;      ///< its lamps are nearly dark on backup power
    bool inert = false;       ///< has no lights that tear and drop out
    float glow = 7, range = 14, onBackup = 0.45f;
};

constexpr KindOfProp Kinds[] = {
    {.name = "Engine Drum (0.25 m)", .size = {38, 21, 21}, .holdsEnergy = true, .onBackup = 0.8f},
    {.name = "Fuel Containment Silo (0.25 m)", .size = {14, 30, 14}, .holdsEnergy = true, .onBackup = 0.8f},
    {.name = "HVAC Quad-Turbine Bank (0.25 m)", .size = {26, 24, 12}, .dimmed = true},
    {.name = "Energy Containment Pedestal (0.25 m)",
     .size = {8, 9, 8},
     .holdsEnergy = true,
     .glow = 3.5f,
     .range = 8,
     .onBackup = 1},
    {.name = "Holo Telemetry Console (0.25 m)", .size = {18, 9, 9}},
    {.name = "Forging Press (0.25 m)", .size = {16, 26, 16}, .inert = true},
    {.name = "Conveyor (0.25 m)", .size = {32, 6, 10}, .inert = true},
    {.name = "Vat (0.25 m)", .size = {16, 18, 16}, .inert = true},
    {.name = "Gantry Crane (0.25 m)", .size = {36, 28, 8}, .inert = true},
    {.name = "Lab Bench (0.25 m)", .size = {12, 6, 5}, .dimmed = true, .glow = 0},
    {.name = "Specimen Tank (0.25 m)", .size = {8, 14, 8}, .dimmed = true},
    {.name = "Cryo Pod (0.25 m)", .size = {6, 11, 6}, .dimmed = true, .glow = 3.5f, .range = 8},
    {.name = "Status Wall (0.25 m)", .size = {24, 16, 3}, .dimmed = true},
    {.name = "Crates (0.25 m)", .size = {12, 12, 12}, .inert = true, .glow = 0},
    {.name = "Cargo Container (0.25 m)", .size = {24, 10, 10}, .inert = true, .glow = 0},
};

const KindOfProp& Of(PropKind kind) { return Kinds[static_cast<int>(kind)]; }

/// The layers in the floor repeat what stands on it, so that there is no gap.
VoxelType CellOf(const PropSpec& spec, Int3 cell, Int3 dims)
{
    const bool buried = cell.y < FacilityProps::Buried;
    if (buried)
        cell.y = FacilityProps::Buried;
    const VoxelType type = PropShapes::Sample(spec.kind, spec.variant, FacilityProps::PlaceOf(cell, dims));
    return buried && type != VoxelType::Air ? VoxelType::Charcoal : type;
}

Light* AddGlow(SceneObject& parent, const PropSpec& spec, const AlarmLamps* lamps)
{
    const KindOfProp& kind = Of(spec.kind);
    if (kind.glow == 0)
        return nullptr;
    constexpr float Height = 0.55f; ///< share of the prop's
    SceneObject& object = SceneObject::Create("Prop Glow", parent);
    object.Pose().SetPosition(spec.floorPos + spec.rot * Up * (Height * FacilityProps::DimMeters(spec.kind).y));
    auto& light = object.Add<PointLight>(FacilityProps::GlowColor(spec),
                                         kind.glow * (FacilityEmergency::Active() ? kind.onBackup : 1), kind.range);
    PropFillLightCuller::Register(light);
    if (lamps)
        lamps->Add(light);
    return &light;
}

} // namespace

Int3 FacilityProps::DimVoxels(PropKind kind) { return Of(kind).size; }
const char* FacilityProps::PropName(PropKind kind) { return Of(kind).name; }

Color FacilityProps::GlowColor(const PropSpec& prop)
{
    switch (prop.kind) {
    case PropKind::EngineDrum: return Amber;
    case PropKind::FuelTank: return prop.variant ? Cyan : Emerald;
    case PropKind::HvacBank: return Teal;
    default: return Cyan;
    }
}

VoxelWorld& FacilityProps::BuildProp(SceneObject& parent, const PropSpec& spec, const AlarmLamps* lamps, bool rebuildNow)
{
    constexpr float CoreShare = 0.58f; ///< of a pedestal's glowing cells: with fewer left, it blows up
    const KindOfProp& kind = Of(spec.kind);
    const Int3 dims = kind.size + Int3{0, Buried, 0};
    SceneObject& object = SceneObject::Create(kind.name, parent);
    object.Pose().SetPose(spec.floorPos - spec.rot * (Vec3{kind.size.x, 2 * Buried, kind.size.z} * (Vs / 2)), spec.rot);
    auto& world = object.Add<VoxelWorld>();
    world.Init(dims, kind.holdsEnergy ? Voxels::Connectivity::Core : Voxels::Connectivity::Ground, false, false, Vs);
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.ShaderJitter = 0.7f;
    world.Weathering = 0.18f;
    world.BackupPower = kind.dimmed && FacilityEmergency::Active();
    world.HoldWhenBroken = kind.holdsEnergy;
    world.CollapsesInStages = !kind.holdsEnergy;
    world.TechGlitch = !kind.inert;
    const bool pedestal = spec.kind == PropKind::EnergyPedestal;
    if (pedestal) {
        world.ExtraCoreType = VoxelType::TrimCyan;
        world.EmissionScale = 1.35f;
    }
    world.Fill([&](Voxels::ChunkCells& chunk) { chunk.Each([&](Int3 cell) { return CellOf(spec, cell, dims); }); }, rebuildNow);
    if (pedestal)
        world.CoreBreakAt = Round(CoreShare * static_cast<float>(world.CountType(VoxelType::TrimCyan)));
    VolatileProp::Arm(world, spec, AddGlow(parent, spec, lamps));
    Voxels::VoxelLightVolume::InvalidateWorldBounds(world.WorldBounds());
    return world;
}

VoxelWorld* FacilityProps::TryPlaceSurfacePedestal(SceneObject& parent, Vec3 nearPos, Vec3 rayDir, float maxDist,
                                                   const AlarmLamps* lamps, std::vector<Vec3>* placed, float minSpacing)
{
    constexpr float Nearest = 1.2f, RoomAbove = 1.35f, RoomRadius = 0.85f, HalfHeight = 1.1f;
    constexpr float Foot = 1, Uneven = 1.2f; // metres from its middle, and to the wall below
    QueryFilter solid = KorvaneLayers::StructureMask;
    solid.backFaces = true;
    const Hit hit = Physics::Ray(nearPos, rayDir, maxDist, solid);
    if (!hit || hit.distance < Nearest ||
        (placed && std::ranges::any_of(*placed, [&](Vec3 p) { return glm::distance(p, hit.point) < minSpacing; })) ||
        Physics::Overlaps(hit.point + hit.normal * RoomAbove, RoomRadius, KorvaneLayers::StructureMask))
        return nullptr;
    const Vec3 side = std::abs(hit.normal.y) > 0.5f ? Right : Up, across = glm::cross(hit.normal, side);
    for (const Vec3 way : {side, -side, across, -across}) // at the edge of a beam it would hang half in the air
        if (!Physics::Ray(hit.point + Foot * way + hit.normal, -hit.normal, 1 + Uneven, solid))
            return nullptr;
    const float yaw = placed ? 45 * static_cast<float>(placed->size() % 8) : 0;
    if (placed)
        placed->push_back(hit.point);
    return &BuildProp(parent,
                      {.kind = PropKind::EnergyPedestal,
                       .floorPos = hit.point,
                       .rot = FromTo(Up, hit.normal) * AngleAxis(yaw, Up),
                       .bounds = Bounds::Around(hit.point + hit.normal * HalfHeight, One)},
                      lamps);
}

} // namespace Korvane::Facility
