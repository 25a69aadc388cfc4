#include "game/branches/VaultBranchFillJob.h"

#include "engine/core/Noise.h"
#include "game/branches/BranchFittings.h"
#include "game/building/Compass.h"

#include <cfloat>

namespace Korvane::Monuments {

using Building::BoxSdf, Building::TunnelShape;
using Noise::Simplex;
using Voxels::VoxelType;

/// Which places belong to a job's world.
class VaultBranchFillJob::Territory {
public:
    explicit Territory(const VaultBranchFillJob& job) : job(job)
    {
        const Vec3 from = Building::Dir(job.ownCenterDeg - job.ownHalfDeg), to = Building::Dir(job.ownCenterDeg + job.ownHalfDeg);
        if (job.ownHalfDeg < 90)
            edges = {Vec2{from.z, -from.x}, Vec2{-to.z, to.x}};
    }

    enum class Share { None, Part, All };
    Share Of(const Bounds& box) const
    {
        const Vec2 middle{box.Centre().x, box.Centre().z}, half{box.HalfSize().x, box.HalfSize().z};
        bool all = box.min.y >= job.ownYMin && box.max.y <= job.ownYMax;
        for (const Vec2 edge : edges) {
            const float inside = glm::dot(middle, edge), reach = glm::dot(half, glm::abs(edge));
            if (inside + reach < -Seam)
                return Share::None;
            all &= inside - reach >= 0;
        }
        const Vec2 nearest = glm::max(glm::abs(middle) - half, Vec2{0});
        all &= !Meets(box, job.shellY0, job.shellY1) || glm::length(nearest) > job.shellApothem * CornerByApothem;
        all &= !Meets(box, job.vaultY0, job.vaultY1) || std::max(nearest.x, nearest.y) > job.vaultHalf;
        all &= !box.Touches(job.entry);
        return all ? Share::All : Share::Part;
    }

    bool Has(Vec3 p) const
    {
        const Vec2 at{p.x, p.z};
        return p.y >= job.ownYMin && p.y <= job.ownYMax && glm::dot(at, edges[0]) >= -Seam && glm::dot(at, edges[1]) >= -Seam &&
               !InShell(p) && !InVault(p) && !job.entry.Contains(p);
    }

private:
    static constexpr float Seam = 1e-3f; ///< metres: a cell on the border belongs to both, lest one see the void there
    static constexpr float CornerByApothem = 1.0353f;

    static bool Meets(const Bounds& box, float y0, float y1) { return box.max.y >= y0 && box.min.y <= y1; }
    bool InShell(Vec3 p) const
    {
        if (p.y < job.shellY0 || p.y > job.shellY1)
            return false;
        static const auto panels = [] {
            std::array<Vec3, 12> out;
            for (size_t i = 0; i < out.size(); ++i)
                out[i] = Building::Dir(30.0f * static_cast<float>(i));
            return out;
        }();
        return std::ranges::all_of(panels, [&](Vec3 out) { return p.x * out.x + p.z * out.z <= job.shellApothem; });
    }
    bool InVault(Vec3 p) const
    {
        return p.y >= job.vaultY0 && p.y <= job.vaultY1 && std::max(std::abs(p.x), std::abs(p.z)) <= job.vaultHalf;
    }

    const VaultBranchFillJob& job;
    std::array<Vec2, 2> edges{}; ///< unit vectors into the sector, across its borders; zero for the whole circle
};

void VaultBranchFillJob::Execute(Voxels::ChunkCells& chunk) const
{
    const Bounds place{origin + Vec3(chunk.min) * voxelSize, origin + Vec3(chunk.end) * voxelSize};
    const Territory territory(*this);
    const Territory::Share share = territory.Of(place);
    if (share == Territory::Share::None)
        return chunk.Box(chunk.min, chunk.end, VoxelType::Air);

    Near near;
    for (const BranchPrim& prim : prims) {
        if (place.Touches(prim.Around(NoiseMargin)))
            near.prims[near.count++] = &prim;
        if (near.count == Near::Most)
            break;
    }
    chunk.Each([&](Int3 cell) {
        const Vec3 p = origin + (Vec3(cell) + 0.5f) * voxelSize;
        return share == Territory::Share::All || territory.Has(p) ? Sample(p, near) : VoxelType::Air;
    });
}

namespace {

// All noise is taken at `n`: the place, moved by the world's own offset.

/// Where noise has put a tunnel's wall.
struct Wall {
    float distance; ///< below 0 in the tunnel
    bool rib = false;
};

Wall WithNoise(const TunnelShape::Hit& wall, bool ribbed, Vec3 n)
{
    constexpr float Reach = VaultBranchFillJob::NoiseMargin;
    if (wall.distance >= Reach)
        return {FLT_MAX};
    if (wall.distance <= -Reach)
        return {wall.distance};
    if (!ribbed) {
        const float push = 0.55f * Simplex(n * 0.16f) + 0.18f * Simplex(n * 0.5f);
        return {wall.distance + std::clamp(wall.radius / 3.5f, 0.45f, 1.6f) * push};
    }
    const float wave = std::pow(std::abs(std::sin(wall.along * (glm::pi<float>() / 2.2f))), 10.0f);
    const float push = 0.55f * wave + std::clamp(wall.radius * 0.25f, 0.5f, 1.3f) * 0.3f * Simplex(n * 0.09f);
    return {wall.distance + push, wave > 0.3f};
}

VoxelType HiveRock(float toWall, bool rib, Vec3 n)
{
    if (toWall >= 0.9f)
        return Simplex(n * 0.2f + 11.0f) > 0.2f ? VoxelType::Graphite : VoxelType::DarkRock;
    return Simplex(n * 0.55f + 3.1f) > 0.84f ? VoxelType::CrystalViolet : rib ? VoxelType::Obsidian : VoxelType::Charcoal;
}

/// In layers, with crystals where it is open.
VoxelType CaveRock(float toWall, Vec3 p, Vec3 n)
{
    if (toWall < 1) {
        if (Simplex(n * 0.3f + 17.3f) > 0.86f)
            return VoxelType::LatticeAmber;
        if (Simplex(n * 0.45f + 41.7f) > 0.9f)
            return VoxelType::CrystalViolet;
    }
    return glm::fract(p.y / 2.4f + 0.35f * Simplex(n * 0.05f)) < 0.5f ? VoxelType::BasaltA : VoxelType::BasaltB;
}

} // namespace

VoxelType VaultBranchFillJob::Sample(Vec3 p, const Near& near) const
{
    const BranchPrim *tunnel = nullptr, *room = nullptr;
    TunnelShape::Hit wall{FLT_MAX};
    float toRoom = FLT_MAX;
    VoxelType glow = VoxelType::Air;
    for (const BranchPrim* prim : near) {
        switch (prim->kind) {
        case BranchPrim::Cave:
        case BranchPrim::Hive:
            if (const auto hit = prim->From(p); hit.distance < wall.distance) {
                wall = hit;
                tunnel = prim;
            }
            break;
        case BranchPrim::Room:
            if (const float distance = BoxSdf(p - prim->a, prim->half); distance < toRoom) {
                toRoom = distance;
                room = prim;
            }
            break;
        case BranchPrim::GlowNode:
            if (glm::distance(p, prim->a) < prim->ra)
                glow = prim->vtype;
            break;
        default: break;
        }
    }
    if (glow != VoxelType::Air)
        return glow;

    const Vec3 n = p + seedOffset;
    const bool ribbed = tunnel && tunnel->kind == BranchPrim::Hive;
    const auto [toWall, rib] = WithNoise(wall, ribbed, n);
    if (toRoom < 0 || toWall < 0)
        return InOpening(p, n, near, toRoom < 0 && style == StyleFacility ? room : nullptr);

    const bool besideRoom = room && toRoom <= toWall;
    if (besideRoom && toRoom < 0.6f)
        return BranchFittings::RoomSkin(p, *room);
    if (besideRoom || style == StyleFacility)
        return glm::fract((p.x + p.z) / 6) < 0.15f ? VoxelType::CoreSteel : VoxelType::Slate; // slanting bands of steel
    if (ribbed || style == StyleHive)
        return HiveRock(toWall, rib, n);
    return CaveRock(toWall, p, n);
}

/// What stands where something was cut out; `corridor` is the room that may have fittings there.
VoxelType VaultBranchFillJob::InOpening(Vec3 p, Vec3 n, const Near& near, const BranchPrim* corridor)
{
    constexpr float DoorStaysFree = 1.75f;
    const BranchPrim* door = nullptr;
    VoxelType solid = VoxelType::Air;
    bool rubble = false, nearDoor = false;
    for (const BranchPrim* prim : near) {
        if (prim->kind == BranchPrim::Plug)
            rubble |= prim->InCylinder(p);
        if (prim->kind != BranchPrim::SolidBox && prim->kind != BranchPrim::Bulkhead)
            continue;
        const float distance = BoxSdf(p - prim->a, prim->half);
        if (prim->kind == BranchPrim::Bulkhead) {
            nearDoor |= distance < DoorStaysFree;
            if (distance < 0)
                door = prim;
        } else if (distance < 0) {
            solid = prim->vtype;
        }
    }
    if (solid != VoxelType::Air)
        return solid;
    if (rubble)
        return Simplex(n * 0.7f) > 0.55f ? VoxelType::Scorched : VoxelType::CrackedConcrete;
    if (door)
        return BranchFittings::BulkheadDoor(p, *door);
    return corridor && !nearDoor ? BranchFittings::CorridorInterior(p, *corridor) : VoxelType::Air;
}

} // namespace Korvane::Monuments
