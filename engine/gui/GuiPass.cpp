#include "engine/gui/GuiPass.h"

#include "engine/render/FrameDescription.h"

namespace Engine::GuiPass {
void Begin() {}
void NextDrawer() {}
void End() {}
GuiDrawList& Drawn()
{
    static GuiDrawList list;
    return list;
}
} // namespace Engine::GuiPass
