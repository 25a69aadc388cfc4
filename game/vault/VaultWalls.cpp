#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "game/campaign/TunnelMouth.h"
#include "game/finale/VaultPart.h"
#include "game/vault/VaultKit.h"
#include "game/vault/VaultSeal.h"
#include "game/vault/VaultStages.h"
#include "game/voxels/VoxelWorld.h"

// What makes one closed hall of many pieces: where its walls open, where shots may open them, and that none shows the void
// behind.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

using Gameplay::TunnelMouth;
using Gameplay::VaultPart;
using Voxels::VoxelWorld;

namespace {

void MarkMouth(SceneObject& root, const VaultBranches::Mouth& mouth)
{
    const Vec3 out = Dir(30.0f * static_cast<float>(mouth.panel));
    const Vec3 center = Apothem * out + mouth.localX * glm::cross(out, Up) + mouth.y * Up;
    if (mouth.round)
        TunnelMouth::Create(root, center, -out, mouth.halfW * 1.15f, mouth.halfH * 1.15f);
    else
        TunnelMouth::Create(root, center + 0.5f * Up, -out, mouth.halfW * 1.1f, mouth.halfH * 0.95f);
}

void MarkOpening(SceneObject& root, const VaultBranches::Opening& opening)
{
    const auto& [center, half] = opening;
    const float size = std::max(half.y, std::max(half.x, half.z)) * 1.1f;
    const auto wall = [](float side) { return side >= 0 ? VaultHalf : -VaultHalf; };
    if (half.x >= half.z)
        TunnelMouth::Create(root, {center.x, center.y, wall(center.z)}, center.z >= 0 ? Back : Forward, size, size);
    else
        TunnelMouth::Create(root, {wall(center.x), center.y, center.z}, center.x >= 0 ? Left : Right, size, size);
}

/// Points of the air in which pilots fly.
std::vector<Vec3> SealSeeds(const Report& R)
{
    std::vector<Vec3> seeds{SpawnPosition, R.layout.exitPortal, {0, 40, 0}, {0, 100, 0}, {0, 195, 0}};
    for (const auto& branch : R.layout.branches)
        for (const BranchPrim& prim : branch.prims) {
            if (prim.kind == BranchPrim::Room)
                seeds.push_back(prim.a);
            if (prim.kind == BranchPrim::Cave || prim.kind == BranchPrim::Hive)
                for (const float t : {0.0f, 0.25f, 0.5f, 0.75f, 1.0f})
                    seeds.push_back(glm::mix(prim.a, prim.b, t));
        }
    for (const Bay& bay : R.bays)
        seeds.push_back(bay.mouth + 3.0f * bay.inward);
    for (const auto& opening : R.layout.vaultOpenings)
        seeds.push_back(opening.center);
    return seeds;
}

/// Nothing lies behind it but the void.
bool IsOuterVaultBoundary(const VoxelWorld& world)
{
    return world.IsInitialized() && !world.ExcludeFromLightBake && world.Connectivity() == Voxels::Connectivity::None &&
           (world.OutsideSolid() || VaultPart::Is(world, VaultPart::Outer));
}

} // namespace

void MarkTunnelMouths(SceneObject& root, const Report& R)
{
    TunnelMouth::Create(root, {0, 40, -83.5f}, Forward, 5.6f, 4.8f); // of the entry
    for (const auto& mouth : R.layout.mouths)
        MarkMouth(root, mouth);
    for (const auto& [center, halfX, halfZ] : R.waysUp)
        TunnelMouth::Create(root, center, Down, halfX, halfZ);
    for (const auto& opening : R.layout.vaultOpenings)
        MarkOpening(root, opening);
}

void SolidWalls(SceneObject& root)
{
    constexpr float MouthBreaks = 12;
    std::vector<Vec3> mouths;
    for (const TunnelMouth* mouth : root.AllInChildren<TunnelMouth>(true))
        mouths.push_back(mouth->Pose().Position());
    for (VoxelWorld* world : root.AllInChildren<VoxelWorld>(true))
        if (VaultPart::Is(*world, VaultPart::Solid))
            world->AddSolidAll(mouths, MouthBreaks);
}

void SeatPiecesApart(SceneObject& root)
{
    struct Seated {
        Bounds bounds;
        int seat;
    };
    std::vector<Seated> all;
    int highest = 0;
    for (VoxelWorld* world : root.AllInChildren<VoxelWorld>(true)) {
        const Bounds bounds = world->WorldBounds();
        int seat = 0;
        const auto taken = [&](const Seated& other) { return other.seat == seat && other.bounds.Touches(bounds); };
        while (std::ranges::any_of(all, taken))
            ++seat;
        all.push_back({bounds, seat});
        highest = std::max(highest, seat);
        if (seat > 0)
            world->Nudge(Seat * static_cast<float>(seat));
    }
    Log::Info("[FusionVault] seated {} voxel pieces apart, the furthest by {:.0f} cm", all.size(),
              glm::length(Seat) * static_cast<float>(highest) * 100);
}

void SealOpenAir(SceneObject& root, Report& R)
{
    const VaultSeal::Result seal = VaultSeal::Apply(root, SealSeeds(R));
    R.leaked = seal.leaked;
    R.sealedVoxels = seal.sealedVoxels;

    constexpr int LooseLayers = 5; ///< cells that can be shot away before the bedrock
    for (VoxelWorld* world : root.AllInChildren<VoxelWorld>(true))
        if (IsOuterVaultBoundary(*world))
            world->SetInteriorBedrock(LooseLayers);
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
