#pragma once
#include "engine/render/CellChunk.h"
#include "engine/render/gl/BufferSpace.h"

#include <unordered_map>

namespace Engine {

class GraphicsDevice;

/// OpenGL's copy of the cells. All chunks share one vertex buffer and one texture with their skins, into which each goes when it
/// is first seen; glowing cells find their light in one more, with a row for each palette. Textures, not buffers, since phones
/// can't read those.
class CellStore {
public:
    /// A chunk's copy.
    struct Copy {
        std::weak_ptr<const CellChunk> original;
        uint32_t first = 0, count = 0;         ///< vertices
        uint32_t firstSkin = 0, skinSteps = 0; ///< in the texture, in steps
        uint32_t palette = 0;                  ///< its row
    };
    static constexpr uint32_t SkinStep = 64;

    void Open(GraphicsDevice& device);
    void Close();
    void BeginPicture();
    /// The reference holds as long as the chunk.
    const Copy& Take(const std::shared_ptr<const CellChunk>& chunk);
    void Tidy(); ///< after chunks that are gone

    uint32_t Layout() const { return layout; } ///< without indices

private:
    void GrowVertices(uint32_t atLeast);
    void GrowSkins(uint32_t atLeast);
    void FitSkins();
    void SendSkin(const CellChunk& chunk, const Copy& copy, uint32_t row);
    uint32_t RowOf(const std::shared_ptr<const CellPalette>& palette);
    void SendPalettes();

    GraphicsDevice* device = nullptr;
    uint32_t buffer = 0, layout = 0, lights = 0;
    /// Before it changes a texture, software OpenGL halts until no picture reads it any more. So there pictures take turns
    /// with two of them.
    struct Skins {
        uint32_t texture = 0, rows = 0;
    };
    std::vector<Skins> skins;
    size_t turn = 0;                                 ///< which of them this picture reads
    std::vector<std::weak_ptr<const CellChunk>> due; ///< chunks whose skins the other texture lacks
    BufferSpace vertices, skinSteps;
    std::unordered_map<const CellChunk*, Copy> copies;
    std::vector<std::weak_ptr<const CellPalette>> palettes; ///< by row
    std::vector<uint32_t> colors;                           ///< of their entries, as a skin tells them
    std::vector<CellVertex> corners;
    std::vector<std::array<uint32_t, 2>> texels;
};

} // namespace Engine
