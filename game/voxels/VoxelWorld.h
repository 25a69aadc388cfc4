#pragma once
#include "engine/core/Component.h"
#include "game/voxels/VoxelBreaking.h"
#include "game/voxels/VoxelConnectivity.h"
#include "game/voxels/VoxelLooks.h"
#include "game/voxels/VoxelScene.h"
#include "game/voxels/VoxelStore.h"

#include <array>
#include <climits>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace Engine {
class CellCollider;
class CellRenderer;
class LooseBody;
class Material;
} // namespace Engine

namespace Korvane::Voxels {

class ChunkCells;
class HiddenAir;
struct VoxelMeshJob;

/// One destructible piece: terrain, wall, prop, enemy, wreck or craft. Its cells live in the object's local space, the
/// origin at the corner of cell (0, 0, 0).
///
/// To make one: add it, `Init`, set its looks, `Fill`. When that returns it can be seen, hit and flown against.
///
/// `VoxelLooks` and `VoxelBreaking` hold its settings, `VoxelScene` what concerns all worlds at once. Set-up and cells are in
/// VoxelWorld.cpp, each further section in a file named after it.
class VoxelWorld : public Component, public VoxelLooks, public VoxelBreaking, public VoxelScene {
public:
    static constexpr int ChunkSize = 16;
    static constexpr int RebuildWave = 128; ///< chunks meshed at a time
    static constexpr float HeatTickSeconds = 0.1f, DynamicHeatTickSeconds = 1.0f / 6;
    static constexpr float MaxChunkShare = 0.5f;  ///< a larger share of a burst body is cut once more
    static constexpr int SmallIslandAsDebris = 6; ///< up to this many cells become loose cubes
    static constexpr int CollapseSoundVoxels = 60;
    static constexpr float RailCoreReach = 1.8f;
    static constexpr float ConnectivityResolveDistance = 60;

    ~VoxelWorld() override;

    // ---- Set-up -----------------------------------------------------------------------------------------------------
    void Init(Int3 sizeVoxels, Connectivity mode, bool solidOutside = false, bool isDynamicBody = false, float size = 0.25f,
              bool paged = false);
    bool IsInitialized() const { return voxels.IsCreated(); }
    void ReleaseNative();
    static void ResetStatics();
    /// Every function that changes cells calls this first: light is computed from them on other threads.
    void EnsureCanMutate();

    float VoxelSize() const { return voxelSize; }
    Voxels::Connectivity Connectivity() const { return connectivity; }
    bool OutsideSolid() const { return outsideSolid; }
    bool IsDynamicBody() const { return dynamicBody; }
    bool IsPaged() const { return voxels.IsPaged(); }
    size_t StorageBytes() const { return voxels.Bytes() + heat.Bytes(); }
    std::span<uint8_t> VoxelData(); ///< throws on a paged world
    const VoxelStore::Reader& VoxelReader() const { return voxels.AsReader(); }
    const VoxelStore::Reader& HeatReader() const { return heat.AsReader(); }

    Int3 Dims{0};
    int SolidCount = 0;
    Vec3 Nudged{0}; ///< total offset given by `Nudge`

    bool ExcludeFromLightBake = false; ///< no part of the level's light
    bool IsVolatileProp = false;       ///< it explodes when it is hit
    bool IsObjective = false;          ///< a reactor: aimed at like an enemy
    /// Used up or hidden by a collapse: carving and solidity tests pass it by.
    bool IsRetired() const { return retired; }
    void Retire(bool on = true);

    // ---- Filling ----------------------------------------------------------------------------------------------------
    /// The way to write cells in bulk. Calls `fill` once for every chunk, with what it holds so far; then counts and meshes.
    /// Chunks are filled on all cores at once: a place may depend on a seed, never on dice that are rolled meanwhile.
    ///
    ///     world.Fill([&](ChunkCells& chunk) { chunk.Box(floorFrom, floorTo, VoxelType::FloorPlate); });
    /// When building many at once, leave the meshing to one `FlushAllDirtyNow` for all.
    void Fill(const std::function<void(ChunkCells&)>& fill, bool meshNow = true);

    /// A new, still empty world that moves by itself: as large as a box of these cells, both corners included, standing where
    /// they stand and looking alike. It lies on the layer of loose pieces.
    VoxelWorld& NewPiece(const std::string& name, SceneObject* parent, Int3 min, Int3 max, Voxels::Connectivity rule) const;

    // ---- Cells ------------------------------------------------------------------------------------------------------
    /// From a cell to those that share a face with it.
    static constexpr Int3 SixNeighborSteps[] = {{0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}, {-1, 0, 0}, {1, 0, 0}};

    int64_t Index(Int3 p) const { return (p.y + static_cast<int64_t>(p.z) * Dims.y) * Dims.x + p.x; }
    Int3 Coord(int64_t i) const
    {
        return {static_cast<int>(i % Dims.x), static_cast<int>(i / Dims.x % Dims.y), static_cast<int>(i / Dims.x / Dims.y)};
    }
    int ChunkIndex(int x, int y, int z) const { return x + chunkCounts.x * (y + chunkCounts.y * z); }
    bool InBounds(Int3 p) const
    {
        return static_cast<unsigned>(p.x) < static_cast<unsigned>(Dims.x) &&
               static_cast<unsigned>(p.y) < static_cast<unsigned>(Dims.y) &&
               static_cast<unsigned>(p.z) < static_cast<unsigned>(Dims.z);
    }
    VoxelType Get(Int3 p) const
    {
        return IsInitialized() && InBounds(p) ? static_cast<VoxelType>(voxels.Get(p.x, p.y, p.z)) : VoxelType::Air;
    }
    VoxelType Get(int x, int y, int z) const { return Get(Int3{x, y, z}); }
    VoxelType GetRaw(Int3 p) const { return Get(p); }
    bool SolidAt(Int3 p) const { return InBounds(p) ? Get(p) != VoxelType::Air : outsideSolid; }
    void SetRaw(Int3 p, VoxelType t); ///< marks nothing: call `MarkAllDirty` when done
    void SetRaw(int x, int y, int z, VoxelType t) { SetRaw(Int3{x, y, z}, t); }
    void Repaint(Int3 p, VoxelType t); ///< another material, the same shape
    int64_t CountType(VoxelType t) const;
    Int3 WorldToVoxel(Vec3 worldPos) const;
    Vec3 VoxelCenterWorld(Int3 p) const;
    Vec3 OpenSide(Int3 p) const; ///< which way the first air beside a cell lies, in the world; zero for a buried one
    bool ContainsWorldBounds(Vec3 worldPos) const;
    bool ContainsSolidAtWorld(Vec3 worldPos) const;
    void CountFaces(int64_t& faces, int64_t& glowingFaces) const;
    int TriangleCount() const;
    static bool Chars(VoxelType t); ///< materials that blacken
    const Bounds& WorldBounds() const;

    // Of a paged world, page by page; see `VoxelStore`.
    void SetPages(int firstPage, int count, std::span<const uint8_t> cells, int64_t offset);
    void SetPage(Int3 page, std::span<const uint8_t> cells, int64_t offset);
    bool PageIsUniform(Int3 page, uint8_t& value) const { return voxels.IsUniform(page, value); }
    void CopyVoxels(std::span<uint8_t> into) const { voxels.CopyTo(into); }
    void CopyHeat(std::span<uint8_t> into) const { heat.CopyTo(into); }
    void TrimStorage();

    // What must be meshed anew; the second argument says that its shape changed too.
    void FlagChunk(Int3 chunk, bool collider);
    void MarkDirty(Int3 p, bool solidityChanged);
    void MarkAllDirty(); ///< also counts the solid cells

    /// One box of cells, a room, is shaded and glows by factors of its own. The enemy's purple stays as it is.
    void SetRoomGrade(Int3 min, Int3 max, float shade, float glow);
    void SetRoomGrade(float shade, float glow) { SetRoomGrade(Int3{0}, Dims, shade, glow); }
    void SetRoomGrade(const Bounds& room, float shade, float glow);
    float RoomShade = 1, RoomGlow = 1;
    bool HasRoomGrade() const { return glm::all(glm::lessThan(roomMin, roomMax)); }
    float ShadeAt(Int3 p, VoxelType t) const;

    bool Passable() const { return passable; } ///< seen, but flown through
    void SetPassable(bool on);
    void RefreshStaticSolidRegistration(); ///< after its object's layer has changed
    bool IsCombatTarget() const;           ///< an enemy, its wreckage or a reactor
    void Nudge(Vec3 by);                   ///< moves it a little; its light stays where it was built
    std::vector<bool>& SealedCells();      ///< by cell index: unbreakable, whatever the material
    void ClearSealedCells() { sealedCells = {}; }
    static const std::vector<VoxelPaletteEntry>& Palette();
    static const std::vector<VoxelPaletteEntry>& BackupPalette();

    // ---- Rebuilding -------------------------------------------------------------------------------------------------
    static void FlushAllDirtyNow();                             ///< meshes and colliders of every changed chunk of every world
    void RebuildDirtyNow();                                     ///< the same for this world alone
    static const std::shared_ptr<Engine::Material>& Material(); ///< the material of all cells
    CellRenderer* Picture() const;                              ///< none until something was meshed
    CellCollider* Solid() const;

    // ---- Carving ----------------------------------------------------------------------------------------------------
    // As those of `VoxelScene`, but this world alone.
    int CarveCapsule(Vec3 a, Vec3 b, float radius, const CarveRules& rules, Carved* carved = nullptr);
    int CarveSphere(Vec3 centre, float radius, const CarveRules& rules, Carved* carved = nullptr);
    bool SphereTouchesBounds(Vec3 centre, float radius) const;
    void RememberHit(Vec3 a, Vec3 b, float radius); ///< from there it bursts when it dies

    // ---- Heat -------------------------------------------------------------------------------------------------------
    void MarkHot(Int3 cell); ///< it has heat that must cool
    /// Lets a cell smoulder, 0..1, until a hit beside it makes the rock there cool.
    void LeaveEmber(Int3 cell, float heat);
    void Glow(std::span<const Int3> cells, float heat); ///< up to 1: red-hot, but they don't melt
    /// Heats a ball of cells for `tickSeconds`; those that melt are gone.
    int MeltSphere(Vec3 centre, float radius, float tickSeconds, const CarveRules& rules, Carved* carved = nullptr);

    // ---- Zones: what can't be broken --------------------------------------------------------------------------------
    // In a solid zone, cells glow when hit but stay; lamps and plants break there too.
    struct SolidZone {
        Vec3 min, max;            ///< in cells
        std::vector<Vec3> mouths; ///< openings that stay breakable
        float mouthRadius = 0;
        Vec2 freeAxis{0}, freeRadii{0}, freeHeights{0}; ///< a breakable ring about a vertical axis
    };
    bool IsProtectedCell(Int3 cell) const;
    /// Places in the world; around its mouths the zone can be broken.
    void AddSolidZone(const Bounds& bounds, const std::vector<Vec3>& mouths, float mouthRadius);
    /// So can a ring about the vertical through `axis`.
    void AddSolidZone(const Bounds& bounds, const std::vector<Vec3>& mouths, float mouthRadius, Vec3 axis, float freeInner,
                      float freeOuter, float freeBottom, float freeTop);
    void AddSolidAll(const std::vector<Vec3>& mouths, float mouthRadius); ///< the whole world
    void FreeSolidAxis();                                                 ///< fills the rings: all about their axes breaks
    void ClearSolidZones() { solidZones.clear(); }
    bool HasSolidZones() const { return !solidZones.empty(); }
    bool InSolidZone(Int3 cell, VoxelType type) const;
    bool Unbreakable(VoxelType type, int64_t index) const
    {
        return type == VoxelType::Bedrock || (!sealedCells.empty() && sealedCells[index]);
    }
    bool IsUnbreakableAtWorld(Vec3 point) const;
    void LineEdges(int layers);         ///< with bedrock
    void SetInteriorBedrock(int depth); ///< all that lies deeper than this many cells

    // ---- Boss cores -------------------------------------------------------------------------------------------------
    /// Makes its core that of a boss, which falls to so many full shots of one kind.
    void SetBossCore(int railShots, int megaShots, int plasmaShots, int missileShots);
    bool IsBoss() const { return bossCoreCount > 0; }
    float BossHealthFraction() const;
    void BreakCore(Vec3 at); ///< raises `CoreDestroyed`, whatever is left of it

    // ---- Connectivity: what nothing holds any more; Detaching: how it breaks off ------------------------------------
    void CheckSupport(bool now); ///< now, or in one of the next frames
    void ResolveConnectivity(const CarveRules& rules);
    void BreakApartOnDeath();                         ///< for enemies, when they are built: they burst where they were hit last
    void Shatter();                                   ///< as if its core had been shot out
    void RemoveCells(const std::vector<Int3>& cells); ///< `CheckSupport` afterwards
    void DestroyIfEmpty();

    // ---- Anchoring: bridges and what hangs, once they are built -----------------------------------------------------
    int SpanAxis = 0;
    Voxels::Connectivity Anchoring() const { return connectivity; }
    void AnchorBothEnds(int axis, int stub); ///< `stub` slices at each end stay when it breaks
    void HangFromTop(int stub);              ///< by so many slices

protected:
    void Update() override;
    void LateUpdate() override;
    void Destroyed() override;

private:
    friend class VoxelScene;

    struct Chunk {
        Int3 min{0};
        bool dirty = false;         ///< needs new faces
        bool colliderDirty = false; ///< its shape changed too
        bool reshaped = false;      ///< since the last search for loose pieces
        bool hot = false;           ///< some of its cells still cool
    };

    void Release();
    void RelightAround() const; ///< what it throws light on, and shades
    Bounds ComputeWorldBounds() const;
    Bounds InCells(const Bounds& box) const;
    // Rebuilding
    struct Meshing;
    static void Flush(std::span<const Ref<VoxelWorld>> worlds);
    bool NothingToMesh(const Chunk& chunk, bool& full) const;
    void FindHiddenAir();
    VoxelMeshJob CreateMeshJob() const;
    void EnsurePicture();
    void Renewed();
    // Carving
    class Hole;
    struct Loss;
    bool NothingToCarve(Int3 cell) const;
    bool CarveRow(Int3 from, const Hole& hole, Loss& loss);
    void CarveCell(Int3 cell, const Hole& hole, Loss& loss);
    bool IsOuterLayer(Int3 cell) const { return glm::any(glm::equal(cell, Int3{0})) || glm::any(glm::equal(cell, Dims - 1)); }
    void TakeOut(Int3 cell, VoxelType type, Loss& loss);
    void TakeOutChunk(Int3 first, VoxelType type, Loss& loss);
    void ClearCell(Int3 cell);
    void AfterLoss(const Loss& loss, bool large, Vec3 centre, float reach);
    int* CoreBudget(const CarveShot& shot);
    int ApplyBossCoreShock(Vec3 impact, int count);
    void RaiseCoreDestroyed();
    // Heat
    void Warm(Int3 cell, int level, bool clean);
    void Cool();
    // What breaks off
    void ResolveDeferredConnectivity();
    VoxelConnectivity& Search();
    std::vector<int> TakeReshapedChunks();
    VoxelConnectivity::Answer FindLoose();
    void Detach(const std::vector<CellSet>& pieces, bool cold);
    struct Motion;
    Motion OwnMotion() const;
    void Crumble(const CellSet& cells, const Motion& motion);
    VoxelWorld& BreakOff(const CellSet& cells);
    void MoveCells(const CellSet& cells, VoxelWorld& to, Int3 corner);
    void LetGo(VoxelWorld& piece, const Motion& motion);
    void BurstOpen();
    void ThrowVoxels(const std::vector<int>& gone);
    void CutOversizePiece();
    void Anchor(Voxels::Connectivity mode, int axis, int stub);
    void TieLooseParts(int axis);
    Vec3 GridCentre() const;

    float voxelSize = 0.25f;
    Voxels::Connectivity connectivity = Voxels::Connectivity::None;
    bool outsideSolid = false, dynamicBody = false, passable = false, retired = false;
    VoxelStore voxels, heat;

    std::vector<Chunk> chunks;
    Int3 chunkCounts{0};
    bool anyDirty = false;
    int hotChunks = 0;
    float heatTimer = 0;
    Ref<CellRenderer> picture;
    Ref<CellCollider> solid;

    mutable Bounds cachedWorldBounds;
    mutable Vec3 boundsPos{0};
    mutable Quat boundsRot{1, 0, 0, 0};
    mutable bool boundsValid = false;

    Int3 roomMin{0}, roomMax{0};
    Vec3 lastHitA{0}, lastHitB{0}; ///< local
    float lastHitRadius = 0;

    int bossCoreCount = 0, currentCoreCount = 0;
    /// How many cells one shot may still take from the core. There is room for all shots that can be under way at once, one
    /// within the blast of another.
    struct ShotBudget {
        int shotId = 0, cells = 0;
    };
    std::array<ShotBudget, 8> coreBudgets;
    float coreBudgetCarry = 0;
    Int3 bossCoreMin{0}, bossCoreMax{0};
    bool coreDestroyedRaised = false;

    std::vector<bool> sealedCells;
    std::vector<SolidZone> solidZones;
    int spanLow = 0, spanHigh = 0, spanStub = 0, spanSnap = 0;

    std::unique_ptr<VoxelConnectivity> search;
    std::shared_ptr<const HiddenAir> hiddenAir; ///< of a small body, as its faces know it
    bool connectivityPending = false;
    int builtSolid = 0;

    inline static std::shared_ptr<Engine::Material> material;
    inline static int64_t lastDeferredResolveFrame = -1;
};

} // namespace Korvane::Voxels
