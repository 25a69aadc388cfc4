#pragma once
#include "game/common/Korvane.h"

namespace Engine {
class SceneObject;
}
namespace Korvane {
struct LevelOrder;
}

/// Calls the builder of each level and logs what it built in one line.
namespace Korvane::Levels::Build {

void BlastRange(SceneObject& root, const LevelOrder& order);
void Cave(SceneObject& root, const LevelOrder& order);
void SandboxFacility(SceneObject& root, const LevelOrder& order);
void MonumentGarden(SceneObject& root, const LevelOrder& order);
void FusionVault(SceneObject& root, const LevelOrder& order);
void Hub(SceneObject& root, const LevelOrder& order);
void Facility(SceneObject& root, const LevelOrder& order);
void Gauntlet(SceneObject& root, const LevelOrder& order);
void FusionCore(SceneObject& root, const LevelOrder& order);
void Hive(SceneObject& root, const LevelOrder& order);
void FloatingCity(SceneObject& root, const LevelOrder& order);

} // namespace Korvane::Levels::Build
