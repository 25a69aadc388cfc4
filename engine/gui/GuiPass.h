#pragma once

namespace Engine {

struct GuiDrawList;

/// The frame loop's side of `Gui`.
namespace GuiPass {

void Begin();
void NextDrawer(); ///< another component draws: depth and tint begin anew
void End();        ///< sorts the frame's drawings by depth
/// What stands after `End`. The picture swaps its old list for this one, so that both keep their memory.
GuiDrawList& Drawn();

} // namespace GuiPass
} // namespace Engine
