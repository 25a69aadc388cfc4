#pragma once
#include "game/finale/FusionCoreSever.h"
#include "game/voxels/VoxelWorld.h"

#include <array>

namespace Korvane::Gameplay {
class ExitPortal;
class MissionController;
} // namespace Korvane::Gameplay

/// A round vault with a fusion spire that hangs by four clamps above the floor at height 0: for tests, benchmarks and
/// pictures of how it ends. Its axis is x = z = 0.
class FinaleHall {
public:
    static constexpr float Radius = 38, Height = 104; ///< of the air, in metres
    static constexpr float ClampHeight = 84, ClampsOut = 6;
    static constexpr Engine::Vec3 Core{0, 54, 0};

    FinaleHall();
    /// Shoots one clamp through.
    void Cut(int clamp);
    void CutAll();

    Engine::SceneObject& root;
    std::vector<Engine::Vec3> clamps;
    Korvane::Voxels::VoxelWorld* spire = nullptr;
    Korvane::Gameplay::ReactorCore* core = nullptr;
    Korvane::Gameplay::FusionCoreSever* sever = nullptr;
    Korvane::Gameplay::ExitPortal* exit = nullptr;
    Korvane::Gameplay::MissionController* mission = nullptr;

private:
    void BuildShell();
    void BuildRoom();
    void BuildSpire();
};
