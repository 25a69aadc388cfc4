#include "game/caves/TunnelFillJob.h"

#include "engine/core/Noise.h"
#include "game/building/BuildingKit.h"

#include <algorithm>
#include <limits>

namespace Korvane::Sandbox {
namespace {

using Voxels::VoxelType;

constexpr float OreAbove = 0.8f, RichOreAbove = 0.42f;

/// Bars every 0.75 m in two directions across the tunnel.
bool GrateBar(Vec3 p, const TunnelCapsule& c)
{
    const Vec3 axis = Normalised(c.b - c.a);
    const Vec3 u = Normalised(glm::cross(axis, std::abs(axis.y) > 0.9f ? Right : Up)), w = glm::cross(axis, u);
    const auto isBar = [&](Vec3 across) {
        const float at = glm::dot(p - c.a, across) / 0.75f;
        return at - std::floor(at) < 0.34f;
    };
    return isBar(u) || isBar(w);
}

} // namespace

VoxelType TunnelFillJob::Sample(Vec3 p, const Near& near) const
{
    const Vec3 q = p + seedOffset;
    bool rubble = false, rich = false, bars = false;
    float distance = std::numeric_limits<float>::max(), wallRadius = 2;
    for (int i = 0; i < near.count; ++i) {
        const TunnelCapsule& capsule = capsules[near.capsules[i]];
        if (capsule.kind == TunnelCapsule::Cavity) {
            if (const auto wall = capsule.From(p); wall.distance < distance) {
                distance = wall.distance;
                wallRadius = wall.radius;
            }
        } else if (capsule.InCylinder(p)) {
            rubble |= capsule.kind == TunnelCapsule::Rubble;
            rich |= capsule.kind == TunnelCapsule::OreBoost;
            bars |= capsule.kind == TunnelCapsule::Grate && GrateBar(p, capsule);
        }
    }

    if (distance < NoiseMargin) {
        const float bump = 0.55f * Noise::Simplex(q * 0.16f) + 0.18f * Noise::Simplex(q * 0.5f);
        if (distance + std::clamp(wallRadius / 3.5f, 0.45f, 1.6f) * bump < 0) { // in the open
            if (!rubble)
                return bars ? VoxelType::ReinforcedMetal : VoxelType::Air;
            if (std::abs(Noise::Simplex(q * 0.9f + 5.1f)) < 0.07f)
                return VoxelType::ReinforcedMetal; // struts
            return Noise::Simplex(q * 1.3f + 9.7f) > 0.55f ? VoxelType::Scorched : VoxelType::DarkRock;
        }
    }
    return Noise::Simplex(q * 0.32f + 17.3f) > (rich ? RichOreAbove : OreAbove) ? VoxelType::GlowingOre : VoxelType::DarkRock;
}

void TunnelFillJob::Execute(Voxels::ChunkCells& chunk) const
{
    const Bounds place{origin + Vec3(chunk.min) * voxelSize, origin + Vec3(chunk.end) * voxelSize};

    Near near;
    for (int i = 0; i < static_cast<int>(capsules.size()) && near.count < Near::Most; ++i) {
        if (place.Touches(capsules[i].Around(NoiseMargin)))
            near.capsules[near.count++] = i;
    }

    chunk.Each([&](Int3 cell) { return Sample(origin + (Vec3(cell) + 0.5f) * voxelSize, near); });
}

namespace TunnelBuilder {
namespace {

/// What closes a squeeze came down lately: it glows through its cracks, so that it doesn't look like the end of the way.
void LeaveEmbers(Voxels::VoxelWorld& rock, const CaveLayout& L)
{
    constexpr float Reach = 4.2f; // metres: its whole cylinder
    constexpr float Width = 0.16f;
    const Int3 from = glm::max(rock.WorldToVoxel(L.rubbleCenter - Reach), Int3{0}),
               end = glm::min(rock.WorldToVoxel(L.rubbleCenter + Reach), rock.Dims);
    for (int z = from.z; z < end.z; ++z)
        for (int y = from.y; y < end.y; ++y)
            for (int x = from.x; x < end.x; ++x) {
                const Vec3 place = rock.VoxelCenterWorld({x, y, z});
                const float along = std::abs(glm::dot(place - L.rubbleCenter, L.rubbleAxis));
                const float crack = 1 - std::abs(Noise::Simplex(place * 0.7f)) / Width;
                if (along < 1.2f && crack > 0 && rock.Get(x, y, z) != VoxelType::Air)
                    rock.LeaveEmber({x, y, z}, 0.35f + 0.3f * crack);
            }
}

} // namespace

Voxels::VoxelWorld& BuildRock(SceneObject& root, CaveLayout& L)
{
    Bounds all;
    for (const TunnelCapsule& capsule : L.capsules)
        all.Add(capsule.Around(3));
    const Vec3 origin = glm::floor(all.min / VoxelSize) * VoxelSize;
    L.dims = Int3(glm::ceil((all.max - origin) / VoxelSize));

    Voxels::VoxelWorld& world = Building::NewTerrain(root, "Terrain (voxel cave)", origin, L.dims);
    SeededStream rng = CaveDice(L.seed, 3);
    const float x = rng.Range(-500.0f, 500.0f), y = rng.Range(-500.0f, 500.0f), z = rng.Range(-500.0f, 500.0f);
    const TunnelFillJob job{L.capsules, origin, VoxelSize, {x, y, z}};
    world.Fill([&](Voxels::ChunkCells& chunk) { job.Execute(chunk); });
    LeaveEmbers(world, L);
    world.RebuildDirtyNow();
    return world;
}

bool Solid(const Voxels::VoxelWorld& w, Vec3 p) { return w.SolidAt(w.WorldToVoxel(p)); }

bool March(const Voxels::VoxelWorld& w, Vec3 from, Vec3 dir, float maxDist, Vec3& surface)
{
    surface = from;
    if (Solid(w, from))
        return false;
    for (float t = 0.1f; t <= maxDist; t += 0.1f) {
        const Vec3 p = from + dir * t;
        if (Solid(w, p))
            return true;
        surface = p;
    }
    return false;
}

bool BoxClear(const Voxels::VoxelWorld& w, Vec3 c, float half)
{
    for (int i = -1; i <= 1; ++i)
        for (int j = -1; j <= 1; ++j)
            for (int k = -1; k <= 1; ++k)
                if (Solid(w, c + Vec3(i, j, k) * half))
                    return false;
    return true;
}

} // namespace TunnelBuilder
} // namespace Korvane::Sandbox
