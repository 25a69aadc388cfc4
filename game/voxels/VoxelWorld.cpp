#include "game/voxels/VoxelWorld.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/CellCollider.h"
#include "engine/render/CellRenderer.h"
#include "game/common/KorvaneLayers.h"
#include "game/voxels/VoxelLightVolume.h"

#include <algorithm>
#include <array>
#include <stdexcept>

namespace Korvane::Voxels {

namespace {

std::array<Vec3, 8> CornersOf(Vec3 min, Vec3 max)
{
    std::array<Vec3, 8> corners;
    for (int i = 0; i < 8; ++i)
        corners[i] = {i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z};
    return corners;
}

} // namespace

// ---- Set-up ---------------------------------------------------------------------------------------------------------

void VoxelWorld::Init(Int3 sizeVoxels, Voxels::Connectivity mode, bool solidOutside, bool isDynamicBody, float size, bool paged)
{
    if (paged && (mode != Voxels::Connectivity::None || isDynamicBody))
        throw std::invalid_argument("A paged voxel world is static terrain: Connectivity.None and not a dynamic body. (paged)");
    Release();

    voxelSize = size;
    connectivity = mode;
    outsideSolid = solidOutside;
    dynamicBody = isDynamicBody;
    Dims = glm::max(sizeVoxels, Int3{1});
    voxels = paged ? VoxelStore::Paged(Dims) : VoxelStore::Flat(Dims);
    heat = paged ? VoxelStore::Paged(Dims) : VoxelStore::Flat(Dims);

    SolidCount = 0;
    retired = false;
    heatTimer = 0;
    coreDestroyedRaised = false;
    coreBudgets = {};
    coreBudgetCarry = 0;
    bossCoreMin = Dims;
    bossCoreMax = Int3{-1};

    chunkCounts = voxels.Pages();
    chunks.reserve(static_cast<size_t>(chunkCounts.x) * chunkCounts.y * chunkCounts.z);
    for (int z = 0; z < chunkCounts.z; ++z)
        for (int y = 0; y < chunkCounts.y; ++y)
            for (int x = 0; x < chunkCounts.x; ++x)
                chunks.push_back({.min = Int3{x, y, z} * ChunkSize});

    All.emplace_back(*this);
    RefreshStaticSolidRegistration();
}

void VoxelWorld::ReleaseNative()
{
    RelightAround();
    Release();
}

void VoxelWorld::Retire(bool on)
{
    if (std::exchange(retired, on) != on)
        RelightAround();
}

void VoxelWorld::RelightAround() const
{
    if (IsInitialized() && !dynamicBody && !ExcludeFromLightBake)
        VoxelLightVolume::InvalidateWorldBounds(WorldBounds());
}

void VoxelWorld::Release()
{
    EnsureCanMutate();
    const auto gone = [this](const Ref<VoxelWorld>& world) { return !world || world == this; };
    std::erase_if(All, gone);
    std::erase_if(StaticSolids, gone);
    solidZones.clear();
    sealedCells = {};
    search.reset();
    hiddenAir.reset();
    voxels.Dispose();
    heat.Dispose();
    boundsValid = false;
    chunks.clear();
    chunkCounts = Int3{0};
    anyDirty = connectivityPending = false;
    hotChunks = 0;

    // Off at once: the components themselves go at the end of the frame.
    if (picture) {
        picture->SetEnabled(false);
        picture->SetSolid(nullptr);
        picture->Destroy();
    }
    if (solid) {
        solid->SetEnabled(false);
        solid->Destroy();
    }
    picture = nullptr;
    solid = nullptr;
}

void VoxelWorld::Destroyed() { Release(); }

/// A world that was built asleep and never woke gets no last callback, but the light's threads may be reading its cells.
VoxelWorld::~VoxelWorld() { Release(); }

void VoxelWorld::ResetStatics()
{
    All.clear();
    StaticSolids.clear();
    ProtectedZones.clear();
    FragmentParent = nullptr;
    lastDeferredResolveFrame = -1;
    material = nullptr;
}
static const Hooks::Anew atLoad(VoxelWorld::ResetStatics);

void VoxelWorld::EnsureCanMutate() { VoxelLightVolume::EnsureCanMutate(*this); }

void VoxelWorld::SetPassable(bool on)
{
    passable = on;
    RefreshStaticSolidRegistration();
}

void VoxelWorld::RefreshStaticSolidRegistration()
{
    const int layer = Object().Layer();
    const bool stands =
        IsInitialized() && !dynamicBody && !passable && layer != KorvaneLayers::Enemy && layer != KorvaneLayers::Fragment;
    const auto known = std::find(StaticSolids.begin(), StaticSolids.end(), this);
    if (stands && known == StaticSolids.end())
        StaticSolids.emplace_back(*this);
    else if (!stands && known != StaticSolids.end())
        StaticSolids.erase(known);
}

bool VoxelWorld::IsCombatTarget() const
{
    const int layer = Object().Layer();
    return layer == KorvaneLayers::Enemy || layer == KorvaneLayers::Fragment || IsObjective;
}

void VoxelWorld::Nudge(Vec3 by)
{
    Pose().Translate(by);
    Nudged += by;
}

std::vector<bool>& VoxelWorld::SealedCells()
{
    if (sealedCells.empty())
        sealedCells.resize(voxels.Length());
    return sealedCells;
}

const std::vector<VoxelPaletteEntry>& VoxelWorld::Palette()
{
    static const auto palette = VoxelPalette::CreateNative(false);
    return palette;
}

const std::vector<VoxelPaletteEntry>& VoxelWorld::BackupPalette()
{
    static const auto palette = VoxelPalette::CreateNative(true);
    return palette;
}

std::span<uint8_t> VoxelWorld::VoxelData()
{
    EnsureCanMutate();
    return voxels.FlatArray();
}

// ---- Cells ----------------------------------------------------------------------------------------------------------

void VoxelWorld::SetRaw(Int3 p, VoxelType t)
{
    if (!IsInitialized() || !InBounds(p))
        return;
    EnsureCanMutate();
    voxels.Set(p, static_cast<uint8_t>(t));
    chunks[ChunkIndex(p.x / ChunkSize, p.y / ChunkSize, p.z / ChunkSize)].reshaped = true;
}

void VoxelWorld::Repaint(Int3 p, VoxelType t)
{
    if (!IsInitialized() || !InBounds(p))
        return;
    SetRaw(p, t);
    FlagChunk(p / ChunkSize, false);
}

int64_t VoxelWorld::CountType(VoxelType t) const { return IsInitialized() ? voxels.Count(static_cast<uint8_t>(t)) : 0; }

Int3 VoxelWorld::WorldToVoxel(Vec3 worldPos) const { return Int3(glm::floor(Pose().PointToLocal(worldPos) / voxelSize)); }

Vec3 VoxelWorld::VoxelCenterWorld(Int3 p) const { return Pose().PointToWorld((Vec3(p) + 0.5f) * voxelSize); }

Vec3 VoxelWorld::OpenSide(Int3 p) const
{
    for (const Int3 step : SixNeighborSteps)
        if (!SolidAt(p + step))
            return Pose().DirectionToWorld(Vec3(step));
    return Zero;
}

bool VoxelWorld::ContainsWorldBounds(Vec3 worldPos) const
{
    const Vec3 p = Pose().PointToLocal(worldPos) / voxelSize;
    return IsInitialized() && glm::all(glm::greaterThanEqual(p, Vec3{0})) && glm::all(glm::lessThan(p, Vec3(Dims)));
}

bool VoxelWorld::ContainsSolidAtWorld(Vec3 worldPos) const
{
    return ContainsWorldBounds(worldPos) && Get(WorldToVoxel(worldPos)) != VoxelType::Air;
}

void VoxelWorld::CountFaces(int64_t& faces, int64_t& glowingFaces) const
{
    constexpr float Glows = 0.05f;
    faces = glowingFaces = 0;
    if (!IsInitialized())
        return;
    for (int z = 0; z < Dims.z; ++z)
        for (int y = 0; y < Dims.y; ++y)
            for (int x = 0; x < Dims.x; ++x) {
                const Int3 cell{x, y, z};
                const VoxelType type = Get(cell);
                if (type == VoxelType::Air)
                    continue;
                const auto open = std::ranges::count_if(SixNeighborSteps, [&](Int3 step) { return !SolidAt(cell + step); });
                const Vec4 light = Palette()[static_cast<size_t>(type)].emission;
                faces += open;
                glowingFaces += std::max({light.x, light.y, light.z}) > Glows ? open : 0;
            }
}

bool VoxelWorld::Chars(VoxelType t)
{
    using enum VoxelType;
    return t == DarkRock || t == Concrete || t == PanelLight || t == FloorPlate || t == CrackedConcrete || t == HullWhite;
}

const Bounds& VoxelWorld::WorldBounds() const
{
    const Vec3 position = Pose().Position(), moved = position - boundsPos;
    const Quat rotation = Pose().Rotation();
    if (boundsValid && glm::dot(moved, moved) < 1e-10f && glm::dot(rotation, boundsRot) > 0.999999f)
        return cachedWorldBounds;
    boundsPos = position;
    boundsRot = rotation;
    boundsValid = true;
    return cachedWorldBounds = ComputeWorldBounds();
}

Bounds VoxelWorld::ComputeWorldBounds() const
{
    Bounds bounds;
    for (const Vec3 corner : CornersOf(Vec3{0}, Vec3(Dims) * voxelSize))
        bounds.Add(Pose().PointToWorld(corner));
    return bounds;
}

/// The local box around a box of the world, in cells.
Bounds VoxelWorld::InCells(const Bounds& box) const
{
    Bounds cells;
    for (const Vec3 corner : CornersOf(box.min, box.max))
        cells.Add(Pose().PointToLocal(corner) / voxelSize);
    return cells;
}

// ---- Pages ----------------------------------------------------------------------------------------------------------

void VoxelWorld::SetPages(int firstPage, int count, std::span<const uint8_t> cells, int64_t offset)
{
    EnsureCanMutate();
    voxels.SetPages(firstPage, count, cells, offset);
}

void VoxelWorld::SetPage(Int3 page, std::span<const uint8_t> cells, int64_t offset)
{
    SetPages(ChunkIndex(page.x, page.y, page.z), 1, cells, offset);
}

void VoxelWorld::TrimStorage()
{
    EnsureCanMutate();
    voxels.Compact();
    heat.Compact();
}

// ---- What must be meshed anew ---------------------------------------------------------------------------------------

void VoxelWorld::FlagChunk(Int3 c, bool collider)
{
    if (glm::any(glm::lessThan(c, Int3{0})) || glm::any(glm::greaterThanEqual(c, chunkCounts)))
        return;
    Chunk& chunk = chunks[ChunkIndex(c.x, c.y, c.z)];
    chunk.dirty = true;
    chunk.colliderDirty |= collider;
    chunk.reshaped |= collider;
    anyDirty = true;
}

void VoxelWorld::MarkDirty(Int3 p, bool solidityChanged)
{
    const Int3 chunk = p / ChunkSize;
    FlagChunk(chunk, solidityChanged);
    if (!solidityChanged)
        return;
    for (int axis = 0; axis < 3; ++axis) { // the neighbour shows or hides a face of its own
        const int within = p[axis] % ChunkSize;
        Int3 next = chunk;
        next[axis] += within == 0 ? -1 : within == ChunkSize - 1 ? 1 : 0;
        if (next != chunk)
            FlagChunk(next, true);
    }
}

void VoxelWorld::MarkAllDirty()
{
    SolidCount = static_cast<int>(static_cast<int64_t>(voxels.Length()) - CountType(VoxelType::Air));
    for (Chunk& chunk : chunks)
        chunk.dirty = chunk.colliderDirty = chunk.reshaped = true;
    anyDirty = true;
}

// ---- Rooms ----------------------------------------------------------------------------------------------------------

void VoxelWorld::SetRoomGrade(Int3 min, Int3 max, float shade, float glow)
{
    roomMin = min;
    roomMax = max;
    RoomShade = shade;
    RoomGlow = glow;
    if (!HasRoomGrade())
        return;
    const Int3 first = min / ChunkSize, last = (max - 1) / ChunkSize;
    for (int z = first.z; z <= last.z; ++z)
        for (int y = first.y; y <= last.y; ++y)
            for (int x = first.x; x <= last.x; ++x)
                FlagChunk({x, y, z}, false);
}

void VoxelWorld::SetRoomGrade(const Bounds& room, float shade, float glow)
{
    const Bounds cells = InCells(room);
    const auto within = [&](Vec3 p) { return Int3(glm::clamp(p, Vec3{0}, Vec3(Dims))); };
    SetRoomGrade(within(glm::floor(cells.min)), within(glm::ceil(cells.max)), shade, glow);
}

float VoxelWorld::ShadeAt(Int3 p, VoxelType t) const
{
    const bool inRoom = glm::all(glm::lessThanEqual(roomMin, p)) && glm::all(glm::lessThan(p, roomMax));
    return inRoom && !VoxelPalette::IsUlmecPurple(t) ? RoomShade : 1;
}

} // namespace Korvane::Voxels
