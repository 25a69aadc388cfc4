#include "engine/render/CellScene.h"
#include "engine/render/gl/CellPainter.h"
#include "engine/render/ScenePass.h"

#include <deque>

namespace Engine {
namespace {

/// The worlds of cells as a part of the scene: `CellScene` writes on the game's thread what `CellPainter` draws on
/// OpenGL's.
class CellPass : public ScenePass {
public:
    void Describe(FrameDescription& frame) override
    {
        Slot& slot = slots[frame.slot];
        for (CellRaster& last : slot.found)
            last.Wait(); // if that picture was never drawn
        scene.Describe(frame, slot.picture);
    }
    void Begin(FrameDescription& frame) override
    {
        Slot& slot = slots[frame.slot];
        const auto cameras = std::ranges::find(frame.views, false, &ViewDescription::castersOnly) - frame.views.begin();
        slot.found.resize(frame.onProcessor ? frame.views.size() - cameras : 0);
        for (size_t i = 0; i < slot.found.size(); ++i) {
            const auto view = static_cast<int>(cameras + i);
            if (frame.isSharp)
                slot.found[i].BeginSharp(slot.picture, view, frame.views[view], frame.SceneSize(), std::move(frame.shapes));
            else
                slot.found[i].Begin(slot.picture, view, frame.views[view], frame.SceneSize());
        }
    }
    bool Hides(int view, const Bounds& box) const override { return scene.Hides(view, box); }
    bool Covers(int view, const Bounds& box) const override { return scene.Covers(view, box); }
    int LampsAt(const Bounds& box, std::span<uint16_t> lamps) const override { return scene.LampsAt(box, lamps); }

    void Open(GraphicsDevice& device) override { painter.Open(device); }
    void Prepare(const FrameDescription& frame) override
    {
        Slot& slot = slots[frame.slot];
        painter.Prepare(slot.picture, frame, slot.found.empty() ? nullptr : &slot.found.front());
    }
    void Draw(const FrameDescription& frame, int view) override
    {
        Slot& slot = slots[frame.slot];
        const auto found = std::ranges::find(slot.found, view, &CellRaster::View);
        if (found != slot.found.end())
            painter.Draw(slot.picture, frame, view, *found);
        else
            painter.Draw(slot.picture, frame, view);
    }
    void PrepareNext(const FrameDescription& frame) override { painter.PrepareNext(slots[frame.slot].picture, frame); }
    void Close() override { painter.Close(); }

private:
    CellScene scene;
    CellPainter painter;
    struct Slot {
        CellPicture picture;
        std::deque<CellRaster> found; ///< for each camera, without a graphics card
    };
    std::array<Slot, 2> slots;
};

} // namespace

std::unique_ptr<ScenePass> MakeCellPass() { return std::make_unique<CellPass>(); }

} // namespace Engine
