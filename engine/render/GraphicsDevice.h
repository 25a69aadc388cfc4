#pragma once
#include "engine/render/FrameDescription.h"
#include "engine/render/ShaderFile.h"

#include <memory>
#include <string>
#include <string_view>

struct SDL_Window;

namespace Engine {

class ScenePass;

/// A linked program and where its uniforms lie.
class GpuProgram {
public:
    uint32_t Name() const { return name; }
    int Uniform(ValueName uniform) const; ///< −1: the shader has no use for it

private:
    friend class GpuPrograms;
    friend class GraphicsDevice;
    struct Slot {
        ValueName name;
        int location, type, count, unit;
    };
    uint32_t name = 0;
    std::vector<Slot> slots;
    uint64_t globalsOf = 0; ///< the frame whose globals it holds
};

/// OpenGL's thread, and everything that lives there. The game hands it finished descriptions and never waits for more
/// than the picture before the last.
class GraphicsDevice {
public:
    GraphicsDevice();
    ~GraphicsDevice();

    // ---- The game's thread ------------------------------------------------------------------------------------------
    bool Open(SDL_Window* window, std::unique_ptr<ScenePass> cells);
    void Close();
    FrameDescription& Next(); ///< to be filled for the next `Submit`
    void Submit();

    // ---- OpenGL's thread: for who draws parts of the scene ------------------------------------------------------------
    /// Compiles at first use. `defines` are lines like "#define CELLS\n"; the prelude in `shaders/` tells what every
    /// shader finds. A shader that fails to compile logs why and draws as "Unlit".
    GpuProgram& Program(const ShaderFile& file, std::string_view defines);
    /// Makes it current, with the view's values, the globals and shared textures bound.
    void Use(GpuProgram& program, const FrameDescription& frame, int view);
    /// A texture that every shader with a sampler of that name gets from now on (a shadow map).
    void Share(ValueName name, uint32_t target, uint32_t texture);
    /// Meshes of a `castersOnly` view, depth alone, into the framebuffer that is bound.
    void DrawDepth(const FrameDescription& frame, int view);
    /// 16-bit indices 0 1 2 0 2 3, 4 5 6 ... for up to `QuadsPerCall` quads.
    uint32_t QuadIndices() const;
    static constexpr int QuadsPerCall = 16384;

private:
    struct Thread;
    std::unique_ptr<Thread> thread;
};

} // namespace Engine
