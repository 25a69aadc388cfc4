#pragma once

/// The frame loop's side of `Gui`.
namespace Engine::GuiPass {

void Begin();
void End(); ///< hands the frame's drawings, sorted by depth, to the picture

} // namespace Engine::GuiPass
