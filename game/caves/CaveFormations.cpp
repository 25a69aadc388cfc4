#include "game/caves/CaveFormations.h"

#include "engine/core/SceneObject.h"
#include "game/building/BuildingKit.h"
#include "game/caves/CrystalCluster.h"

#include <algorithm>

namespace Korvane::Sandbox::CaveFormations {

using namespace Voxels;

namespace {

constexpr float VoxelSize = Building::VoxelSize, PerMetre = 1 / VoxelSize;

VoxelWorld& Place(SceneObject& root, const std::string& name, Vec3 basePoint, Vec3 up, Int3 size, float spin)
{
    VoxelWorld& world = Building::NewBody(root, name, basePoint, size, Connectivity::Ground);
    const Quat rotation = FromTo(Up, up) * AngleAxis(spin, Up);
    const Vec3 base = Vec3{static_cast<float>(size.x) * VoxelSize / 2, 2 * VoxelSize, static_cast<float>(size.z) * VoxelSize / 2};
    world.Pose().SetPose(basePoint - rotation * base, rotation);
    return world;
}

struct Crystal {
    Vec3 base, tip; ///< in cells
    float radius;

    bool Holds(Vec3 c) const
    {
        const float taper = Clamp01((1 - NearestAlong(c, base, tip)) * 4); // a pointed end
        return DistanceToSegment(c, base, tip) < taper * radius + 0.2f;
    }
};

} // namespace

VoxelWorld& Spike(SceneObject& root, const std::string& name, Vec3 basePoint, Vec3 up, float length, float baseRadius,
                  SeededStream& rng, bool glowTip)
{
    const int width = std::max(Ceil(baseRadius * 2 * PerMetre) + 2, 3), layers = Ceil(length * PerMetre);
    VoxelWorld& world = Place(root, name, basePoint, up, {width, layers + 2, width}, 360 * rng.Fraction());
    const float bendX = rng.Range(-0.6f, 0.6f), bendZ = rng.Range(-0.6f, 0.6f);
    struct Layer {
        Vec2 centre;
        float radius;
        VoxelType material;
    };
    std::vector<Layer> shape;
    for (int y = 0; y < layers + 2; ++y) {
        const float t = Clamp01((static_cast<float>(y) - 1.5f) / static_cast<float>(layers));
        const float radius = baseRadius * PerMetre * static_cast<float>(std::pow(1.0 - t, 0.85)) + 0.35f;
        const Vec2 centre = Vec2{static_cast<float>(width) / 2} + Vec2{bendX, bendZ} * (1.5f * t * t);
        const bool band = (y + Floor(7 * t)) % 5 == 0 && t > 0.15f;
        shape.push_back({centre, radius,
                         glowTip && t > 0.82f ? VoxelType::GlowingOre
                         : band               ? VoxelType::Scorched
                                              : VoxelType::DarkRock});
    }
    world.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 cell) {
            const Layer& layer = shape[cell.y];
            return glm::length(Vec2(cell.x, cell.z) + 0.5f - layer.centre) <= layer.radius ? layer.material : VoxelType::Air;
        });
    });
    return world;
}

VoxelWorld& Crystals(SceneObject& root, Vec3 basePoint, Vec3 up, VoxelType type, SeededStream& rng)
{
    constexpr int Size = 14;
    VoxelWorld& world = Place(root, "Crystal Cluster", basePoint, up, {Size, Size, Size}, 360 * rng.Fraction());
    std::vector<Crystal> crystals(rng.Range(4, 8));
    for (Crystal& crystal : crystals) {
        const bool first = &crystal == &crystals.front();
        const float spread = first ? 0.15f : 0.75f;
        const float tiltX = spread * (2 * rng.Fraction() - 1), tiltZ = spread * (2 * rng.Fraction() - 1);
        const float length = 3.5f + rng.Fraction() * (first ? 6.5f : 4.5f);
        const float x = 2.4f * rng.Fraction() - 1.2f, z = 2.4f * rng.Fraction() - 1.2f;
        crystal.base = {7 + x, 1.5f, 7 + z};
        crystal.tip = crystal.base + Normalised({tiltX, 1, tiltZ}) * length;
        crystal.radius = 0.6f + 0.65f * rng.Fraction();
    }
    world.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 cell) {
            const Vec3 c = Vec3(cell) + 0.5f;
            if (std::ranges::any_of(crystals, [&](const Crystal& crystal) { return crystal.Holds(c); }))
                return type;
            const bool root = c.y < 3 && glm::length(Vec2{c.x - 7, c.z - 7}) < 2.4f; // the rock they grow from
            return root ? VoxelType::DarkRock : VoxelType::Air;
        });
    });

    const Color glow = VoxelPalette::Emission(type);
    Building::AddLight(world.Object(), "Crystal Light", world.Pose().PointToWorld({1.75f, 1.5f, 1.75f}),
                       Color(Vec3(glow) / std::max({glow.r, glow.g, glow.b}), 1), 2.2f, 6);
    world.Object().Add<CrystalCluster>();
    return world;
}

} // namespace Korvane::Sandbox::CaveFormations
