#include "game/gameplay/collapse/BigCollapse.h"
#include "game/gameplay/collapse/CollapseBudget.h"
#include "game/gameplay/collapse/LevelScars.h"

namespace Korvane::Gameplay {

bool CollapseBudget::IsHeavyCollapseActive() { return false; }

bool BigCollapse::Take(Voxels::VoxelWorld&, Voxels::VoxelWorld&, int) { return false; }

int LevelScars::Begin(const std::string&, SceneObject&) { return 0; }
void LevelScars::End() {}

} // namespace Korvane::Gameplay
