#include "engine/gui/GuiPass.h"

namespace Engine::GuiPass {
void Begin() {}
void End() {}
} // namespace Engine::GuiPass
