#pragma once
#include "game/common/Korvane.h"

namespace Engine {
class SceneObject;
}

/// Calls the builder of each level and logs what it built in one line.
namespace Korvane::Levels::Build {

void BlastRange(SceneObject& root, int seed);
void Cave(SceneObject& root, int seed);
void SandboxFacility(SceneObject& root, int seed);
void MonumentGarden(SceneObject& root, int seed);
void FusionVault(SceneObject& root, int seed);
void Hub(SceneObject& root, int seed);
void Facility(SceneObject& root, int seed);
void Gauntlet(SceneObject& root, int seed);
void FusionCore(SceneObject& root, int seed);
void Hive(SceneObject& root, int seed);
void FloatingCity(SceneObject& root, int seed);

} // namespace Korvane::Levels::Build
