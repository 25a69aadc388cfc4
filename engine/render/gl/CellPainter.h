#pragma once
#include "engine/render/CellPicture.h"
#include "engine/render/gl/CellCanvas.h"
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
    /// `found`: by the first camera, without a graphics card.
    void Prepare(CellPicture& picture, const FrameDescription& frame, CellRaster* found = nullptr);
    void Draw(const CellPicture& picture, const FrameDescription& frame, int view);
    /// The same without a graphics card, where it was found before which pixels show what.
    void Draw(const CellPicture& picture, const FrameDescription& frame, int view, CellRaster& found);
    void PrepareNext(CellPicture& picture, const FrameDescription& frame);

    static constexpr int Recipes = 45, RecipesFound = 33; ///< the first ones serve where there is no graphics card
    /// Has a recipe's program compiled.
    void DrawNothing(const ShaderFile& shader, const FrameDescription& frame, int view, int recipe, bool shadows);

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
    /// What OpenGL must be told before a call. Neighbouring chunks that need the same are drawn by one.
    struct State {
        uint32_t stretch = 0; ///< of chunks on the way from near to far, each as long as all before it
        int recipe = 0;
        uint32_t lamps = 0, body = 0;
        auto operator<=>(const State&) const = default;
    };
    struct Part {
        State state;
        uint32_t chunk;
        CellChunk::Kind faces;
    };
    struct Call {
        State state;
        uint32_t first, end; ///< indices
    };
    struct Pen;

    void Take(CellRaster& found);
    std::span<uint8_t> ShareEdges(); ///< room for them, which "Enlarge.glsl" reads
    void DrawShadows(const CellPicture& picture, const FrameDescription& frame, bool mayWait);
    void DrawCasters(int view, const CellPicture& picture, const FrameDescription& frame);
    void Join(const CellPicture& picture);
    static void Draw(const Call& call);
    const Program& Make(const ShaderFile& shader, const FrameDescription& frame, int recipe, bool shadows);
    void GetReady(const FrameDescription& frame, int view);

    GraphicsDevice* device = nullptr;
    CellStore store;
    std::vector<const CellStore::Copy*> copyOf; ///< for each chunk of this frame's picture
    CellCanvas canvas;
    const CellRaster* taken = nullptr; ///< the raster whose pixels the canvas holds
    ShadowMaps shadowMaps;
    bool hasShadows = false;
    int frames = 0;
    uint32_t indexBuffer = 0;
    std::vector<Part> parts; ///< of one view, as the two below
    std::vector<Call> calls;
    std::vector<uint32_t> indices;
    std::vector<CellRaster::Kept> kept;
    std::vector<std::pair<State, uint32_t>> marks;
    std::map<std::pair<const ShaderFile*, bool>, Programs> programs; ///< without shadows and with them
    std::vector<std::array<Vec4, 3>> lamps;                          ///< of this frame, as the shader reads them
};

} // namespace Engine
