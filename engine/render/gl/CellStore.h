#pragma once
#include "engine/render/CellChunk.h"
#include "engine/render/gl/BufferSpace.h"

#include <unordered_map>

namespace Engine {

class GraphicsDevice;

/// What OpenGL keeps of cells. All chunks share one vertex buffer and one texture with their skins, into which each goes when
/// it is first seen; their palettes are the rows of two more. Textures, not buffers, since phones can't read those.
class CellStore {
public:
    /// A chunk's copy.
    struct Copy {
        std::weak_ptr<const CellChunk> original;
        uint32_t first = 0, count = 0;        ///< vertices
        uint32_t firstSkin = 0, skinRows = 0; ///< in the texture
    };

    void Open(GraphicsDevice& device);
    void Close();
    /// The reference holds as long as the chunk.
    const Copy& Take(const std::shared_ptr<const CellChunk>& chunk);
    void Tidy(); ///< after chunks that are gone

    uint32_t Layout() const { return layout; } ///< without indices

private:
    void GrowVertices(uint32_t atLeast);
    void GrowSkins(uint32_t atLeast);
    void SendSkin(const CellChunk& chunk, const Copy& copy);
    uint32_t RowOf(const std::shared_ptr<const CellPalette>& palette);
    void SendPalettes();

    GraphicsDevice* device = nullptr;
    uint32_t buffer = 0, layout = 0, skins = 0, colors = 0, lights = 0;
    BufferSpace vertices, skinRows;
    std::unordered_map<const CellChunk*, Copy> copies;
    std::vector<std::weak_ptr<const CellPalette>> palettes; ///< by row
    std::vector<CellVertex> corners;
    std::vector<uint16_t> looks;
};

} // namespace Engine
