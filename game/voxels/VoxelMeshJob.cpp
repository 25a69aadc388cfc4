#include "game/voxels/VoxelMeshJob.h"

#include "game/voxels/BitMesher.h"
#include "game/voxels/PlainMesher.h"

#include <algorithm>

namespace Korvane::Voxels {

namespace {

constexpr float HotDarkening = 0.38f; ///< share of its colour that a fully hot or scorched cell loses
constexpr float CornerShade[4] = {0.36f, 0.54f, 0.76f, 1};

uint32_t Byte(float share) { return static_cast<uint32_t>(Clamp01(share) * 255); }
uint32_t RoundedByte(float share) { return static_cast<uint32_t>(Clamp01(share) * 255 + 0.5f); }

} // namespace

VoxelMeshJob::Result VoxelMeshJob::Execute() const
{
    const auto with = [&](auto mesher) {
        Result result;
        if (chunkSize == SolidityGrid::ChunkSize)
            result.solid = mesher.Solid();
        CellChunk chunk{mesher.Mesh(ambientOcclusion), {}};
        if (chunk.near.vertices.empty())
            return result;
        if (greedy && ambientOcclusion) {
            chunk.far = mesher.Mesh(false);
            if (chunk.far.vertices.size() == chunk.near.vertices.size())
                chunk.far = {}; // nothing to gain
        }
        result.faces = std::make_shared<CellChunk>(std::move(chunk));
        return result;
    };
    return BitMesher::Serves(*this) ? with(BitMesher(*this)) : with(PlainMesher(*this));
}

bool VoxelMeshJob::Graded(Int3 cell, uint8_t type) const
{
    return glm::all(glm::lessThanEqual(roomMin, cell)) && glm::all(glm::lessThan(cell, roomMax)) &&
           !VoxelPalette::IsUlmecPurple(static_cast<VoxelType>(type));
}

uint32_t VoxelMeshJob::Shaded(uint32_t color, float by)
{
    const auto channel = [&](int shift) {
        return std::min(static_cast<uint32_t>(static_cast<float>(color >> shift & 255) * by), 255u) << shift;
    };
    return channel(0) | channel(8) | channel(16) | (color & 0xFF000000);
}

float VoxelMeshJob::RoomEmission(VoxelType type, bool glowing) const
{
    switch (type) {
    case VoxelType::DataCore:
    case VoxelType::EmergencyLamp:
    case VoxelType::FaultyLamp:
    case VoxelType::HazardLit: return 1; // seen from afar in any room
    default: return glowing ? roomGlow : roomShade;
    }
}

uint32_t VoxelMeshJob::Encoded(VoxelType type, const VoxelPaletteEntry& entry, bool graded) const
{
    constexpr uint32_t Crystal = 8, Glowing = 16, Glitching = 32, InRoom = 64, Purple = 128;
    const bool purple = VoxelPalette::IsUlmecPurple(type);
    auto code = static_cast<uint32_t>(entry.pattern);
    if (IsGlowing(entry))
        code += tech && !purple ? Glowing + Glitching : Glowing;
    if (VoxelPalette::IsCrystal(type))
        code += Crystal;
    return code + (graded ? InRoom : 0) + (purple ? Purple : 0);
}

VoxelMeshJob::Look VoxelMeshJob::Colors(uint8_t type, uint8_t heatByte, bool graded, float jitter, float flicker) const
{
    const VoxelPaletteEntry& entry = palette[type];
    const float hot = static_cast<float>(heatByte >> 1) / 127;
    const bool scorched = heatByte & 1;
    const bool glowing = IsGlowing(entry);

    const Vec3 albedo = Vec3(entry.albedo) * jitter * (1 - HotDarkening * (scorched ? 1 : hot));
    uint32_t color = Byte(albedo.x) | Byte(albedo.y) << 8 | Byte(albedo.z) << 16 | Byte(entry.albedo.w) << 24;
    Vec3 light = Vec3(entry.emission) * (emissionScale > 0 ? emissionScale : 1) * flicker;
    if (graded) {
        color = Shaded(color, roomShade);
        light *= RoomEmission(static_cast<VoxelType>(type), glowing);
    }
    light += heatColor * (hot * hot);

    Look look;
    for (int level = 0; level < 4; ++level)
        look.color[level] = Shaded(color, CornerShade[level]);
    look.emission = PackEmission(light);
    look.surface = Encoded(static_cast<VoxelType>(type), entry, graded) | RoundedByte(entry.emission.w) << 8 |
                   RoundedByte(greedy ? shaderJitter : 0) << 16 | RoundedByte(weathering) << 24;
    return look;
}

} // namespace Korvane::Voxels
