#include "game/monuments/BlockyCrater.h"

#include "engine/core/Noise.h"
#include "game/monuments/HubBunkers.h"

namespace Korvane::Monuments {

using enum Voxels::VoxelType;

BlockyCrater::BlockyCrater(int seed, int style)
    : offset{static_cast<float>(seed % 997) * 1.7f, static_cast<float>(seed / 997 % 997) * 2.3f}, style(style)
{
}

BlockyCrater::Column BlockyCrater::At(float x, float z) const
{
    constexpr float Flat = 44, Slope = 64; // metres from the middle where they end
    const float r = std::sqrt(x * x + z * z), hills = Noise::SignedPerlin(offset + 0.032f * Vec2{x, z}),
                bumps = Noise::SignedPerlin(1.9f * offset + 0.085f * Vec2{x, z});
    Column column{.height = r < Flat    ? 0
                            : r < Slope ? std::floor(5 * (r - Flat) / 20 + hills + 1)
                                        : std::floor(6 + 18 * std::min(1.0f, (r - Slope) / 38) + 5 * hills + 2 * bumps),
                  .waves = 2 * bumps};
    const bool marked = (r < 29 && std::min(std::abs(x), std::abs(z)) < 1) || (r >= 27.5f && r <= 29);
    column.floor = marked ? Slate : Charcoal;
    for (int bunker = 0; bunker < 3; ++bunker) {
        const Vec3 way = HubBunkers::Direction(bunker);
        const float out = x * way.x + z * way.z, aside = std::abs(x * way.z - z * way.x);
        column.trench |= out >= 44 && out < 71 && aside <= 7.2f;
        column.bay |= out >= 71 && out <= 96 && aside <= 5.2f;
    }
    return column;
}

Voxels::VoxelType BlockyCrater::Rock(float y, const Column& column) const
{
    constexpr Voxels::VoxelType Strata[3][4] = {
        {BasaltA, BasaltB, Slate, Slate}, {PanelLight, Slate, Obsidian, Obsidian}, {Obsidian, Charcoal, BasaltA, BasaltA}};
    return Strata[style][Floor(column.waves + y) & 3];
}

void BlockyCrater::Fill(Voxels::ChunkCells& chunk) const
{
    constexpr Int2 Ore{146, 134}, Crystal{91, 142}; // columns with something that glows on top
    constexpr float BayHeight = 9.5f;
    for (int z = chunk.min.z; z < chunk.end.z; ++z)
        for (int x = chunk.min.x; x < chunk.end.x; ++x) {
            const float wx = Origin.x + x + 0.5f, wz = Origin.z + z + 0.5f, r = std::sqrt(wx * wx + wz * wz);
            const Column column = At(wx, wz);
            for (int y = chunk.min.y; y < chunk.end.y; ++y) {
                const float wy = Origin.y + y + 0.5f;
                const bool top = wy > column.height - 1;
                const auto type = wy > column.height                                               ? Air
                                  : wy > 0.5f && (column.trench || (column.bay && wy < BayHeight)) ? Air
                                  : top && Int2{x, z} == Ore                                       ? GlowingOre
                                  : top && Int2{x, z} == Crystal                                   ? CrystalAmber
                                  : r < 44 && wy > -1.5f                                           ? column.floor
                                                                                                   : Rock(wy, column);
                chunk.Set({x, y, z}, type);
            }
        }
}

} // namespace Korvane::Monuments
