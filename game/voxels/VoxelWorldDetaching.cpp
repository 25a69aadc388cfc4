#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/LooseBody.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/CollapseBudget.h"
#include "game/common/KorvaneLayers.h"
#include "game/voxels/CellBox.h"
#include "game/voxels/FragmentGlowFade.h"
#include "game/voxels/FragmentKillZone.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

namespace {

constexpr int SmallIslandOfFineCells = 14; ///< cells under `FineVoxelSize` crumble in larger heaps
constexpr float FineVoxelSize = 0.2f;
constexpr int BreaksOnFrom = 120; ///< smaller wreckage never breaks again
constexpr float HugeVolume = 5;   ///< m³ from which a piece is too big to glow all over
constexpr float LargestCube = 0.3f;

} // namespace

/// How a world moves at the moment something breaks off. Standing ones don't.
struct VoxelWorld::Motion {
    Vec3 velocity{0}, spin{0}, centre{0};
    Vec3 At(Vec3 point) const { return velocity + glm::cross(spin, point - centre); }
};

VoxelWorld::Motion VoxelWorld::OwnMotion() const
{
    const auto* body = Object().Get<MovingBody>();
    return body && !body->IsKinematic() ? Motion{body->Velocity(), body->Spin(), body->CentreOfMass()} : Motion{};
}

Vec3 VoxelWorld::GridCentre() const { return Pose().PointToWorld(Vec3(Dims) * voxelSize * 0.5f); }

/// Small pieces crumble into cubes, large ones become worlds of their own. Those are meshed all at once, together with
/// the hole they leave, and only then begin to fall.
void VoxelWorld::Detach(const std::vector<CellSet>& pieces, bool cold)
{
    const Motion motion = OwnMotion(); // the oldest wreck makes room for a new one, and that may be this very world
    const int small = voxelSize < FineVoxelSize ? SmallIslandOfFineCells : SmallIslandAsDebris;
    std::vector<Ref<VoxelWorld>> fragments;
    int detached = 0;
    for (const CellSet& cells : pieces) {
        detached += cells.count;
        if (cold) { // an old scar: what fell then is long gone
            cells.Each([&](Int3 cell) { ClearCell(cell); });
        } else if (cells.count <= small) {
            Crumble(cells, motion);
        } else {
            fragments.push_back(BreakOff(cells));
        }
    }
    SolidCount -= detached;

    Vec3 centre = GridCentre();
    if (!fragments.empty()) {
        fragments.push_back(*this);
        Flush(fragments);
        fragments.pop_back();
        centre = fragments.front()->GridCentre();
        for (const Ref<VoxelWorld>& fragment : fragments)
            if (fragment)
                LetGo(*fragment, motion);
    }
    if (detached >= CollapseSoundVoxels && !cold)
        KorvaneAudio::PlayAt(SoundId::Collapse, centre, Clamp01(detached / 2000.0f + 0.4f));
}

void VoxelWorld::Crumble(const CellSet& cells, const Motion& motion)
{
    Random& dice = EffectRandom();
    cells.Each([&](Int3 cell) {
        const VoxelType type = Get(cell);
        const float heated = (heat.Get(cell.x, cell.y, cell.z) >> 1) / 127.0f;
        const Vec3 at = VoxelCenterWorld(cell);
        MovingBody* cube = ThrowCube({.position = at,
                                      .velocity = motion.At(at) + dice.InUnitSphere(),
                                      .spin = dice.InUnitSphere() * 6.0f,
                                      .type = type,
                                      .size = std::min(voxelSize, LargestCube),
                                      .glow = std::max(dice.Range(0.75f, 1.0f), heated),
                                      .shade = ShadeAt(cell, type)});
        if (cube && BreaksApart)
            Pieces.push_back(*cube);
        ClearCell(cell);
    });
}

/// Moves cells to a new world that stands where they stood.
VoxelWorld& VoxelWorld::BreakOff(const CellSet& cells)
{
    Int3 min, max;
    cells.Extent(min, max);
    const int layer = Object().Layer();
    const bool combat = layer == KorvaneLayers::Enemy || layer == KorvaneLayers::Fragment;

    const bool breaksOn = !combat || cells.count >= BreaksOnFrom;
    VoxelWorld& piece = NewPiece(fmt::format("Fragment ({})", cells.count), FragmentParent.Get(), min, max,
                                 breaksOn ? Voxels::Connectivity::Free : Voxels::Connectivity::None);
    if (!combat)
        piece.Object().SetLayer(layer);
    piece.ExcludeFromLightBake = combat || ExcludeFromLightBake;
    MoveCells(cells, piece, min);
    piece.MarkAllDirty();
    return piece;
}

/// Hands cells and their heat over to a world whose corner lies at `corner`.
void VoxelWorld::MoveCells(const CellSet& cells, VoxelWorld& to, Int3 corner)
{
    constexpr int PartsAJob = 16;
    std::vector<uint8_t> isHot(cells.parts.size());
    const std::span<uint8_t> types = voxels.FlatArray(), warmth = heat.FlatArray(), newTypes = to.voxels.FlatArray(),
                             newWarmth = to.heat.FlatArray();
    Jobs::For(static_cast<int>(cells.parts.size()), PartsAJob, [&](int i) {
        cells.parts[i].EachStretch([&](Int3 from, int length) {
            const int64_t old = Index(from), now = to.Index(from - corner);
            std::copy_n(&types[old], length, &newTypes[now]);
            std::fill_n(&types[old], length, uint8_t{0});
            for (int cell = 0; cell < length; ++cell)
                if (const uint8_t warm = std::exchange(warmth[old + cell], uint8_t{0})) {
                    newWarmth[now + cell] = warm;
                    isHot[i] |= warm >= 2;
                }
        });
    });
    for (size_t i = 0; i < cells.parts.size(); ++i) {
        Int3 first, last;
        cells.parts[i].Extent(first, last);
        MarkDirty(first, true); // with the neighbours that it touches
        MarkDirty(last, true);
        if (isHot[i])
            CellBox{(first - corner) / ChunkSize, (last - corner) / ChunkSize}.Each(
                [](int, int, int) { return false; }, [&](Int3 chunk) { to.MarkHot(chunk * ChunkSize); });
    }
}

/// Gives a piece its body and its end: it falls, or a collapse in stages takes it over.
void VoxelWorld::LetGo(VoxelWorld& piece, const Motion& motion)
{
    SceneObject& object = piece.Object();
    const bool combat = object.Layer() == KorvaneLayers::Fragment;
    auto& body = object.Add<LooseBody>();
    body.SetKinematic(true);
    body.mass = std::max(0.5f, 0.06f * piece.SolidCount);
    body.damping = 0.05f;
    body.spinDamping = 0.15f;
    if (BreaksApart)
        Pieces.push_back(body);

    auto& fade = object.Add<FragmentGlowFade>();
    if (!combat && (CollapsesInStages || voxelSize * voxelSize * voxelSize * piece.SolidCount >= HugeVolume))
        fade.peakHeat = 0;
    fade.Step(0); // it glows in its first picture already
    auto& killZone = object.Add<FragmentKillZone>();
    if (combat)
        killZone.RegisterCombatFragment();

    if (CollapsesInStages && !dynamicBody && TakeSlice && TakeSlice(*this, piece, piece.SolidCount))
        return;
    body.SetKinematic(false);
    if (motion.spin == Zero) // a large piece takes long to weigh, and whoever moves it by hand never asks
        return body.SetVelocity(motion.velocity);
    body.SetVelocity(motion.At(body.CentreOfMass()));
    body.SetSpin(motion.spin);
}

// ---- Enemies that burst ---------------------------------------------------------------------------------------------

void VoxelWorld::BreakApartOnDeath()
{
    BreaksApart = true;
    builtSolid = SolidCount;
}

/// The core, the frame and what the last hit touched fly off; the rest falls apart.
void VoxelWorld::BurstOpen()
{
    const float radius = std::min(lastHitRadius, 0.3f * voxelSize * std::max({Dims.x, Dims.y, Dims.z}));
    std::vector<int> gone;
    const std::span<const uint8_t> cells = voxels.FlatArray();
    for (int i = 0; i < static_cast<int>(cells.size()); ++i) {
        const auto type = static_cast<VoxelType>(cells[i]);
        if (type == VoxelType::Air)
            continue;
        if (type == VoxelType::RobotCore || type == VoxelType::DroneFrame ||
            DistanceToSegment((Vec3(Coord(i)) + 0.5f) * voxelSize, lastHitA, lastHitB) < radius)
            gone.push_back(i);
    }
    ThrowVoxels(gone);
    CutOversizePiece();
}

void VoxelWorld::ThrowVoxels(const std::vector<int>& gone)
{
    if (gone.empty())
        return;
    const int most = (IsBoss() ? 90 : 60) >> Gameplay::CollapseBudget::IsHeavyCollapseActive();
    const int count = static_cast<int>(gone.size()), stride = (count + most - 1) / most;
    Random& dice = EffectRandom();
    const Vec3 centre = GridCentre();
    for (int i = 0; i < count; ++i) {
        const Int3 cell = Coord(gone[i]);
        if (i % stride == 0) {
            const Vec3 at = VoxelCenterWorld(cell), outward = Normalised(at - centre) * dice.Range(3.0f, 10.0f);
            if (MovingBody* cube = ThrowCube({.position = at,
                                              .velocity = outward + dice.InUnitSphere() * 3.0f,
                                              .spin = dice.InUnitSphere() * 14.0f,
                                              .type = Get(cell),
                                              .size = std::min(voxelSize * 1.5f, LargestCube),
                                              .glow = dice.Range(0.75f, 1.0f)}))
                Pieces.push_back(*cube);
        }
        ClearCell(cell);
    }
    SolidCount -= count;
}

/// Nobody believes a dead drone that stays whole: a piece of more than half its cells loses its middle slice.
void VoxelWorld::CutOversizePiece()
{
    const CellSet cells = Search().Largest(voxels.FlatArray(), TakeReshapedChunks());
    if (cells.count <= MaxChunkShare * builtSolid)
        return;
    Int3 min, max;
    cells.Extent(min, max);
    const Int3 extent = max - min;
    const int axis = extent.y <= extent.x && extent.z <= extent.x ? 0 : extent.z > extent.y ? 2 : 1;

    std::vector<std::vector<int>> slices(Dims[axis]);
    cells.Each([&](Int3 cell) { slices[cell[axis]].push_back(static_cast<int>(Index(cell))); });
    int middle = 0;
    for (int before = 0; (before += static_cast<int>(slices[middle].size())) <= cells.count / 2;)
        ++middle;
    ThrowVoxels(slices[middle]);
}

void VoxelWorld::Shatter()
{
    if (!IsInitialized() || coreDestroyedRaised || connectivity != Voxels::Connectivity::Core)
        return;
    CoreBreakAt = INT_MAX;
    ResolveConnectivity({});
    DestroyIfEmpty();
}

// ---- Taking cells away ----------------------------------------------------------------------------------------------

void VoxelWorld::RemoveCells(const std::vector<Int3>& cells)
{
    if (!IsInitialized() || cells.empty())
        return;
    EnsureCanMutate();
    Bounds changed;
    for (const Int3 cell : cells) {
        if (Get(cell) == VoxelType::Air)
            continue;
        ClearCell(cell);
        --SolidCount;
        changed.Add(VoxelCenterWorld(cell));
    }
    if (!changed.IsEmpty() && !dynamicBody && !ExcludeFromLightBake)
        VoxelLightVolume::InvalidateWorldBounds(changed);
}

void VoxelWorld::DestroyIfEmpty()
{
    if (!IsInitialized() || SolidCount > 0 || IsObjective) // a mission still asks a reactor where it was, and what became of it
        return;
    Object().SetActive(false);
    Release();
    Object().Destroy();
}

} // namespace Korvane::Voxels
