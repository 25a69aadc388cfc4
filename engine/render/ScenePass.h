#pragma once
#include "engine/render/FrameDescription.h"

namespace Engine {

class GraphicsDevice;

/// A part of the scene with a way of drawing of its own: the worlds of cells.
///
/// One half runs on the game's thread and writes down what this frame needs; the other draws it on OpenGL's thread while
/// the game already computes the next one. Keep two copies of what passes between them and use the one that
/// `FrameDescription::slot` names: OpenGL is done with it when `Describe` gets it again. Nothing else may be shared.
///
/// In a frame: `Describe`, then `Hides`, `Covers` and `LampsAt` for everything else that is drawn, then `Begin`; on the other
/// thread `Prepare`, then `Draw` once for each view, before its sky, then `PrepareNext`.
class ScenePass {
public:
    virtual ~ScenePass() = default;

    // ---- The game's thread ------------------------------------------------------------------------------------------
    /// Lamps and cameras are in the frame. Views for shadow maps may be added before the cameras' (`castersOnly`).
    virtual void Describe(FrameDescription& frame) = 0;
    /// Whether solid cells keep a view from seeing anything of the box.
    virtual bool Hides(int view, const Bounds& box) const { return false; }
    /// Whether near cells cover all of the box on the screen.
    virtual bool Covers(int view, const Bounds& box) const { return false; }
    /// The strongest lamps whose light reaches the box, as places in `frame.lamps`, strongest first; suns don't count.
    /// −1: no opinion, distance decides.
    virtual int LampsAt(const Bounds& box, std::span<uint16_t> lamps) const { return -1; }
    /// The frame is written. Work for it may begin on other cores.
    virtual void Begin(FrameDescription& frame) {}

    // ---- OpenGL's thread, context current ---------------------------------------------------------------------------
    virtual void Open(GraphicsDevice& device) = 0;
    /// Uploads, and shadow maps that this picture needs.
    virtual void Prepare(const FrameDescription& frame) = 0;
    /// Opaque cells of one view. On entry: depth test `GL_GREATER` with writing, back faces culled (front is clockwise), no
    /// blending. All that may stay as the pass leaves it. Without a graphics card (`FrameDescription::onProcessor`) nothing else
    /// of the view is drawn yet, and the pass also sees to what lies behind the cells and to the depth of all pixels.
    virtual void Draw(const FrameDescription& frame, int view) = 0;
    /// Work for later pictures alone. Software OpenGL halts before it reads what was just drawn; here it halts anyway.
    virtual void PrepareNext(const FrameDescription& frame) {}
    virtual void Close() = 0;
};

/// Made when the window opens.
std::unique_ptr<ScenePass> MakeCellPass();

} // namespace Engine
