#pragma once
#include "engine/render/CellPicture.h"
#include "engine/render/gl/CellStore.h"
#include "engine/render/gl/ShadowMaps.h"

#include <map>

namespace Engine {

class GpuProgram;
class GraphicsDevice;

/// OpenGL's half of drawing cells.
class CellPainter {
public:
    void Open(GraphicsDevice& device);
    void Close();
    void Prepare(const CellPicture& picture, const FrameDescription& frame);
    void Draw(const CellPicture& picture, const FrameDescription& frame, int view);

    static constexpr int Recipes = 25;
    /// Has a recipe's program compiled.
    void DrawNothing(const ShaderFile& shader, const FrameDescription& frame, int view, int recipe);

private:
    /// Where a program wants its values.
    struct Program {
        GpuProgram* program = nullptr;
        int pose, values, points, even, spots, shadows, layers, offsets;
    };
    struct Programs {
        std::string whens; ///< what this frame asks of the shader (see `Whens`)
        std::array<Program, Recipes> made;
    };
    struct Pen;

    std::string Whens(const ShaderFile& shader, const FrameDescription& frame) const;
    void DrawShadows(const CellPicture& picture, const FrameDescription& frame);
    void DrawQuads(uint32_t first, uint32_t vertices);
    void DrawFaces(const CellPicture& picture, uint32_t chunk, CellChunk::Kind kind);
    void GetGoing();
    const Program& Make(const ShaderFile& shader, const FrameDescription& frame, int recipe);
    void GetReady(const FrameDescription& frame, int view);

    GraphicsDevice* device = nullptr;
    CellStore store;
    bool canOffset = true;                      ///< phones can't draw from the middle of a buffer
    std::vector<const CellStore::Copy*> copyOf; ///< for each chunk of this frame's picture
    ShadowMaps shadowMaps;
    bool hasShadows = false;
    int frames = 0;
    uint32_t drawn = 0, flushAt = 0; ///< vertices of this view
    std::map<const ShaderFile*, Programs> programs;
    std::vector<std::array<Vec4, 3>> lamps; ///< of this frame, as the shader reads them
};

} // namespace Engine
