#include "engine/render/CellScene.h"
#include "engine/render/gl/CellPainter.h"
#include "engine/render/ScenePass.h"

namespace Engine {
namespace {

/// The worlds of cells as a part of the scene: `CellScene` writes on the game's thread what `CellPainter` draws on
/// OpenGL's.
class CellPass : public ScenePass {
public:
    void Describe(FrameDescription& frame) override { scene.Describe(frame, pictures[frame.slot]); }
    bool Hides(int view, const Bounds& box) const override { return scene.Hides(view, box); }
    bool Covers(int view, const Bounds& box) const override { return scene.Covers(view, box); }
    int LampsAt(const Bounds& box, std::span<uint16_t> lamps) const override { return scene.LampsAt(box, lamps); }

    void Open(GraphicsDevice& device) override { painter.Open(device); }
    void Prepare(const FrameDescription& frame) override { painter.Prepare(pictures[frame.slot], frame); }
    void Draw(const FrameDescription& frame, int view) override { painter.Draw(pictures[frame.slot], frame, view); }
    void PrepareNext(const FrameDescription& frame) override { painter.PrepareNext(pictures[frame.slot], frame); }
    void Close() override { painter.Close(); }

private:
    CellScene scene;
    CellPainter painter;
    std::array<CellPicture, 2> pictures;
};

} // namespace

std::unique_ptr<ScenePass> MakeCellPass() { return std::make_unique<CellPass>(); }

} // namespace Engine
