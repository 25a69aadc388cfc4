#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/MovingBody.h"
#include "game/collapse/Wreckage.h"
#include "game/common/CollapseBudget.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/props/FacilityProps.h"
#include "game/props/PropShapes.h"
#include "game/props/VolatileProp.h"
#include "game/voxels/FragmentGlowFade.h"
#include "game/voxels/VoxelWorld.h"

// What flies off an explosive prop: pieces of its hull, and cells by themselves.
namespace Korvane::Facility {

using Voxels::VoxelWorld;
namespace Wreckage = Gameplay::Wreckage;

namespace {

void Throw(const VoxelWorld& body, Int3 cell, Vec3 core, bool whiteHot)
{
    auto* pool = FX::VoxelDebrisPool::Instance();
    if (!pool)
        return;
    Random& dice = EffectRandom();
    const Vec3 at = body.VoxelCenterWorld(cell);
    const float speed = whiteHot ? dice.Range(8.0f, 22.0f) : dice.Range(5.0f, 14.0f);
    const Vec3 velocity = Normalised(at - core) * speed + Up * dice.Range(1.0f, 6.0f), spin = dice.InUnitSphere() * 12.0f;
    pool->Spawn(at, velocity, spin, body.Get(cell), dice.Range(0.2f, 0.42f), 1, 1, whiteHot);
}

void Launch(VoxelWorld& piece, size_t cells, Vec3 core, bool whiteHot)
{
    Random& dice = EffectRandom();
    const float heat = whiteHot ? 0.9f : dice.Range(0.45f, 0.85f),
                seconds = whiteHot ? dice.Range(4.0f, 6.0f) : dice.Range(3.0f, 7.0f);
    LooseBody& loose = Wreckage::Loosen(piece, static_cast<int>(cells), heat, seconds);
    if (whiteHot)
        piece.Object().Get<Voxels::FragmentGlowFade>()->white = 1;
    Vec3 way = loose.CentreOfMass() - core + dice.InUnitSphere() * 1.2f;
    way.y *= 0.3f;
    const Vec3 velocity = Normalised(way) * dice.Range(5.0f, 10.0f) + Up * dice.Range(1.5f, 4.5f);
    loose.SetVelocity(velocity * (whiteHot ? 1.7f : 1));
    loose.SetSpin(dice.InUnitSphere() * 3.0f);
}

/// As many of them, chosen by chance, as the pool should show.
void Spray(const VoxelWorld& body, Wreckage::Cells& loose, Vec3 core)
{
    constexpr size_t Most = 280;
    for (size_t i = 0; i < std::min(Most, loose.size()); ++i) {
        std::swap(loose[i], loose[EffectRandom().Range(static_cast<int>(i), static_cast<int>(loose.size()))]);
        Throw(body, loose[i], core, true);
    }
}

} // namespace

void VolatileProp::Break(Vec3 core)
{
    constexpr size_t Crumbs = 7; ///< smaller pieces aren't worth a body
    constexpr int Pieces = 4, Cubes = 32, FewerPieces = 2, FewerCubes = 16;
    if (!body || !body->IsInitialized())
        return;
    const Wreckage::Cells all = Wreckage::Solid(*body);
    std::vector<Wreckage::Cells> pieces;
    if (IsCanister()) {
        pieces.resize(PropShapes::CanisterPieces);
        Wreckage::Cells loose;
        for (const Int3 cell : all)
            if (cell.y >= FacilityProps::Buried) {
                const int piece = PropShapes::CanisterPiece(kind, FacilityProps::PlaceOf(cell, body->Dims));
                (piece < 0 ? loose : pieces[piece]).push_back(cell);
            }
        Spray(*body, loose, core);
    } else {
        const float gone = std::min(0.2f * FacilityProps::Vs * static_cast<float>(std::min(body->Dims.x, body->Dims.z)), 1.1f);
        Wreckage::Cells left;
        std::ranges::copy_if(all, std::back_inserter(left), [&](Int3 cell) {
            return cell.y >= FacilityProps::Buried && glm::distance(body->VoxelCenterWorld(cell), core) > gone;
        });
        const bool busy = Gameplay::CollapseBudget::IsHeavyCollapseActive();
        Random dice(EffectRandom().Bits());
        pieces = Wreckage::Split(left, busy ? FewerPieces : Pieces, 3, busy ? FewerCubes : Cubes, dice,
                                 [&](Int3 cell) { Throw(*body, cell, core, false); });
    }
    SceneObject* parent = VoxelWorld::FragmentParent ? VoxelWorld::FragmentParent.Get() : Object().Parent();
    std::vector<std::pair<Ref<VoxelWorld>, size_t>> made;
    for (const Wreckage::Cells& piece : pieces)
        if (piece.size() > Crumbs)
            made.emplace_back(Wreckage::Copy(*body, piece, "Wreck Chunk", parent, false, false, true), piece.size());
    body->RemoveCells(all);
    VoxelWorld::FlushAllDirtyNow();
    for (const auto& [piece, cells] : made)
        Launch(*piece, cells, core, IsCanister());
}

} // namespace Korvane::Facility
