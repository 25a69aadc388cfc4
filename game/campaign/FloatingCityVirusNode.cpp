#include "game/campaign/FloatingCityVirusNode.h"

#include "engine/core/Angles.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"
#include "engine/render/MeshRenderer.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/FloatingCityMission.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/pilot/ScanTarget.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using Voxels::VoxelType;

namespace {

constexpr Int3 Size{14, 24, 14};
constexpr float Vs = 0.25f;
constexpr Vec3 Heart{1.75f, 3, 1.75f}; ///< from its corner
constexpr float BreakShare = 0.42f;    ///< of its core that may be left, as with a boss

/// A column between four ribs; rings of core in the gaps.
VoxelType TowerAt(Int3 cell)
{
    const float x = static_cast<float>(cell.x) + 0.5f - 7, z = static_cast<float>(cell.z) + 0.5f - 7;
    const float out = std::sqrt(x * x + z * z);
    const int degrees = static_cast<int>(glm::degrees(Atan2(z, x)) + 180), y = cell.y;
    if (y <= 1)
        return out <= 6.2f ? VoxelType::Charcoal : VoxelType::Air;
    if (y >= 22)
        return out <= 3.2f ? VoxelType::Graphite : VoxelType::Air;
    if (out <= 1.8f)
        return VoxelType::TrimCyan;
    if (y >= 4 && y <= 18 && out <= 4.3f && degrees % 90 < 18)
        return VoxelType::Obsidian;
    if (y >= 7 && y <= 15 && out <= 3.6f)
        return y % 2 ? VoxelType::SpawnerRed : VoxelType::RobotCore;
    return VoxelType::Air;
}

} // namespace

FloatingCityVirusNode& FloatingCityVirusNode::Build(SceneObject& parent, Vec3 floorPos, const std::string& label,
                                                    std::vector<Ref<MeshRenderer>> conduits)
{
    SceneObject& object = SceneObject::Create(label, parent);
    object.Pose().SetPosition(floorPos - object.Pose().Rotation() * Vec3{Heart.x, 0, Heart.z});
    auto& body = object.Add<Voxels::VoxelWorld>();
    body.Init(Size, Voxels::Connectivity::Core, false, false, Vs);
    body.ExtraCoreType = VoxelType::SpawnerRed;
    body.AmbientOcclusion = body.GreedyMeshing = true;
    body.Fill([](Voxels::ChunkCells& chunk) { chunk.Each(TowerAt); });
    const int core = body.CountType(VoxelType::RobotCore) + body.CountType(VoxelType::SpawnerRed);
    body.CoreBreakAt = Round(BreakShare * static_cast<float>(core));

    auto& node = object.Add<FloatingCityVirusNode>();
    node.tower = body;
    node.conduits = std::move(conduits);
    body.CoreDestroyed.Add(node, [&node](Voxels::VoxelWorld&, Vec3) {
        if (!node.purged)
            node.CompletePurge();
    });
    SceneObject& lamp = SceneObject::Create("VirusGlow", object);
    lamp.Pose().SetLocalPosition(Heart);
    node.glow = lamp.Add<PointLight>(Color{0.68f, 0.16f, 1, 1}, 2.5f, 10.0f);
    ScanTarget::Attach(object, ScanKind::Objective, "ULMEC VIRUS SUB-NODE", Heart);
    node.persistenceId = CampaignRunState::MakePositionId("virus", floorPos);
    if (FloatingCityMission::WasBroken(node.persistenceId))
        node.ShowPurged();
    return node;
}

Vec3 FloatingCityVirusNode::Center() const { return tower ? tower->WorldBounds().Centre() : Pose().Position(); }

void FloatingCityVirusNode::ShowPurged()
{
    purged = true;
    if (glow)
        glow->color = {0.18f, 0.9f, 1, 1};
    if (auto* mark = Object().Get<ScanTarget>())
        mark->SetEnabled(false);
    const auto restored = conduits.empty() ? nullptr : FX::KorvaneMaterials::Glow({0.1f, 0.85f, 1, 1}, 2.8f);
    for (const auto& conduit : conduits)
        if (conduit)
            conduit->material = restored;
}

void FloatingCityVirusNode::CompletePurge()
{
    ShowPurged();
    FloatingCityMission::NoteBroken(persistenceId);
    if (auto* run = CampaignRunState::Instance())
        run->Notify("BIOSPHERE SUBNET RESTORED", ExitPortal::Green);
    if (auto* mission = FloatingCityMission::Current())
        mission->OnSubNodePurged();
}

} // namespace Korvane::Gameplay
