#pragma once
#include "engine/render/FrameDescription.h"

namespace Engine {

class GpuPrograms;
class GpuStore;

/// Draws the GUI's quads over the finished picture.
class GuiPainter {
public:
    void Open(uint32_t quadIndices);
    void Draw(const GuiDrawList& list, Int2 window, GpuPrograms& programs, const GpuStore& store);

private:
    uint32_t array = 0, vertices = 0;
};

} // namespace Engine
