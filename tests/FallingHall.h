#pragma once
#include "game/reactor/ReactorCore.h"
#include "game/voxels/VoxelWorld.h"

/// A tall, dark hall in which things come down: for tests, benchmarks and pictures of collapses. Its floor lies at 0.
class FallingHall {
public:
    static constexpr float Width = 40, Length = 48, Height = 44; ///< of the air, in metres; the middle lies at x = z = 0

    explicit FallingHall(bool lamps = true);

    /// A stack of servers from the ceiling down to 13 m, with a core in its foot.
    Korvane::Gameplay::ReactorCore& HangServerCore();
    /// A bridge across the hall, held at both ends. It comes down in stages.
    Korvane::Voxels::VoxelWorld& LayBridge(float height, float z, Engine::Int3 cells = {168, 8, 20});
    /// A solid tower of any material that stands on the floor.
    Korvane::Voxels::VoxelWorld& RaiseTower(Engine::Vec3 foot, Engine::Int3 cells,
                                            Korvane::Voxels::Connectivity rule = Korvane::Voxels::Connectivity::Ground);

    Engine::SceneObject& root;    ///< of the level: broken-off pieces are added here
    Engine::SceneObject& chamber; ///< everything that stands in the hall
    Korvane::Voxels::VoxelWorld* rock = nullptr;

private:
    void BuildShell();
    void Lamp(Engine::Vec3 at, Engine::Color color, float intensity, float range);
};
