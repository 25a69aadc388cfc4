#pragma once
#include "engine/render/FrameDescription.h"
#include "engine/render/gl/GpuPrograms.h"
#include "engine/render/gl/GpuStore.h"
#include "engine/render/gl/GuiPainter.h"
#include "engine/render/gl/PostChain.h"
#include "engine/render/Png.h"

#include <memory>
#include <optional>
#include <string>

namespace Engine {

class ScenePass;

/// Draws frame descriptions with OpenGL. Lives on the thread that has the context.
class GraphicsDevice {
public:
    void Open(std::unique_ptr<ScenePass> cells);
    void Close();
    void DrawScene(const FrameDescription& frame);     ///< what cameras see
    void FinishPicture(const FrameDescription& frame); ///< bloom and texts, into the window's back buffer
    Picture Capture(const FrameDescription& frame);    ///< the one drawn last, once more

    // ---- For who draws a part of the scene in its own way -----------------------------------------------------------
    /// Compiles at first use. `defines` are lines like "#define CELLS\n"; `Prelude.glsl` tells what every shader finds. A
    /// shader that fails to compile logs why and draws in plain white.
    GpuProgram& Program(const ShaderFile& file, const std::string& defines) { return programs.Get(file, defines); }
    /// The lines that a shader's head asks for in this frame (see `ShaderFile::When`).
    static std::string Whens(const ShaderFile& file, const FrameDescription& frame);
    /// Makes it current, with the view's values, the globals and all textures that it asks for.
    void Use(GpuProgram& program, const FrameDescription& frame, int view) { Use(program, frame, view, {}); }
    /// A texture that every shader with a sampler of that name gets from now on (a shadow map).
    void Share(ValueName name, uint32_t texture);
    /// The colour with which a view's picture begins. None: with what other cameras saw.
    std::optional<Vec4> Behind(const FrameDescription& frame, int view) const;
    static void ReadyForOpaque(); ///< things that hide what lies behind them
    /// Meshes of a `castersOnly` view, depth alone, into the framebuffer that is bound.
    void DrawDepth(const FrameDescription& frame, int view);
    const PostChain& Chain() const { return post; }
    std::vector<float> Depths() const;                         ///< depths drawn so far; takes long
    bool DrawsOnProcessor() const { return drawsOnProcessor; } ///< without a graphics card
    static bool IsProcessor();                                 ///< what the current context draws with
    /// Logs an OpenGL error that happened since the last call, once for each place.
    void Check(const char* during);

private:
    void SendViews(const FrameDescription& frame);
    void Use(GpuProgram& program, const FrameDescription& frame, int view, const DrawBatch& batch);
    void BindTextures(const GpuProgram& program, const FrameDescription& frame, const DrawBatch& batch);
    void DrawView(const FrameDescription& frame, int view);
    void DrawRange(const FrameDescription& frame, int view, BatchRange range, const char* extra = "");
    void DrawSoft(const FrameDescription& frame, int view);
    void PrepareNext(const FrameDescription& frame); ///< once a picture, as soon as all its cells are handed over
    void DrawBatchCalls(const GpuProgram& program, const DrawBatch& batch);
    void Finish(const FrameDescription& frame, uint32_t framebuffer); ///< from the scene's light to the finished picture

    GpuPrograms programs;
    GpuStore store;
    PostChain post;
    GuiPainter gui;
    std::unique_ptr<ScenePass> cells;
    std::vector<std::pair<ValueName, uint32_t>> shared;
    std::vector<std::string> complaints;
    bool drawsOnProcessor = false;
    uint32_t views = 0; ///< a uniform buffer with a block for each view
    uint64_t frames = 0, preparedIn = 0;
    int firstView = -1, lastView = -1; ///< of cameras in this frame; −1: there is none
};

} // namespace Engine
