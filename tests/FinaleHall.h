#pragma once
#include "game/finale/FusionCoreSever.h"
#include "game/vault/AncientFusionVaultBuilder.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
class ExitPortal;
class MissionController;
} // namespace Korvane::Gameplay

/// The vault's own spire in a smaller room, built of the same pieces: for tests, benchmarks and pictures of its end.
class FinaleHall {
public:
    static constexpr float Radius = 44, Floor = -5; ///< of the air, in metres; the floor's height
    static constexpr Engine::Vec3 Core{0, 94, 0};

    enum class Locks { Open, Closed }; ///< of the clamps
    explicit FinaleHall(Locks locks = Locks::Open);
    /// Shoots one clamp through.
    void Cut(int clamp);
    void CutAll();

    Engine::SceneObject& root;
    Korvane::Monuments::AncientFusionVaultBuilder::Report report;
    Korvane::Voxels::VoxelWorld* spire = nullptr;
    Korvane::Gameplay::ReactorCore* core = nullptr;
    Korvane::Gameplay::FusionCoreSever* sever = nullptr;
    Korvane::Gameplay::ExitPortal* exit = nullptr;
    Korvane::Gameplay::MissionController* mission = nullptr;

private:
    void BuildRoom();
};
