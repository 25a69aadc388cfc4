#pragma once
#include "engine/render/CellPicture.h"
#include "engine/render/gl/ShadowMaps.h"
#include "engine/render/gl/VertexSpace.h"

#include <unordered_map>

namespace Engine {

class GpuProgram;
class GraphicsDevice;

/// OpenGL's half of drawing cells. All chunks share one vertex buffer, into which each goes when it is first seen.
class CellPainter {
public:
    void Open(GraphicsDevice& device);
    void Close();
    void Prepare(const CellPicture& picture, const FrameDescription& frame);
    void Draw(const CellPicture& picture, const FrameDescription& frame, int view);

private:
    /// Quads that lie together in the vertex buffer, by direction.
    struct Faces {
        std::array<uint32_t, 7> starts{};
        bool IsEmpty() const { return starts[0] == starts[6]; }
    };
    /// A chunk's copy in the vertex buffer. Most faces are plain; those that glow or have a pattern lie apart.
    struct Copy {
        std::weak_ptr<const CellChunk> original;
        uint32_t first = 0, count = 0;
        Faces nearPlain, nearSpecial, farPlain, farSpecial;
    };
    /// Where a program wants its values.
    struct Program {
        GpuProgram* program = nullptr;
        int pose, values, points, even, spots, shadows, layers, offsets;
    };
    static constexpr int Recipes = 12;
    struct Programs {
        std::string whens; ///< what this frame asks of the shader (see `Whens`)
        std::array<Program, Recipes> made;
    };
    struct Pen;

    const Copy& Upload(const std::shared_ptr<const CellChunk>& chunk);
    Faces Sort(const CellFaces& from, bool special, uint32_t first);
    void MakeRoom(uint32_t vertices);
    void Tidy();
    std::string Whens(const ShaderFile& shader, const FrameDescription& frame) const;
    void DrawShadows(const CellPicture& picture, const FrameDescription& frame);
    void ReadFrom(uint32_t vertex);
    void DrawQuads(uint32_t first, uint32_t vertices);
    void DrawFaces(const Faces& faces, uint8_t facing);
    void GetGoing();
    const Program& Make(const ShaderFile& shader, const FrameDescription& frame, int recipe);
    void GetReady(const FrameDescription& frame, int view);

    GraphicsDevice* device = nullptr;
    uint32_t buffer = 0, layout = 0;
    bool canOffset = true; ///< phones can't draw from the middle of a buffer
    VertexSpace space;
    std::unordered_map<const CellChunk*, Copy> copies;
    std::vector<const Copy*> copyOf; ///< for each chunk of this frame's picture
    ShadowMaps shadowMaps;
    bool hasShadows = false;
    int frames = 0;
    uint32_t drawn = 0, flushAt = 0; ///< vertices of this view
    std::map<const ShaderFile*, Programs> programs;
    std::vector<std::array<Vec4, 3>> lamps; ///< of this frame, as the shader reads them
    std::vector<CellVertex> scratch;
};

} // namespace Engine
