#pragma once
#include "engine/core/Component.h"
#include "engine/core/Transform.h"
#include "game/common/Korvane.h"
#include "game/sectors/ISectorGuard.h"

#include <vector>

namespace Engine {
class PointLight;
}
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// A beacon on a wall that calls in enemies until it is broken or silenced. The juggernaut comes and goes through it.
class UlmecSpawnerBeacon : public Component, public Sandbox::ISectorGuard {
public:
    enum class State { Idle, Active, Broken, Silenced };

    static inline std::vector<Ref<UlmecSpawnerBeacon>> All; ///< the enabled ones; entries may have gone

    /// Makes a beacon of a world that holds glowing cells: the point before them, and the way out of the wall.
    static UlmecSpawnerBeacon* Attach(Voxels::VoxelWorld* w, PointLight* light, Vec3 face, Vec3 outDir);

    State Current() const { return state; }
    Vec3 Center() const override { return Pose().Position(); }
    bool HoldsAlarm() const override { return state == State::Idle || state == State::Active; }
    bool KeepsItsLamps() const override { return true; }

    Vec3 Face() const { return Pose().PointToWorld(faceLocal); }
    Vec3 OutDir() const { return Pose().Rotation() * outLocal; }
    bool CanPortal() const { return state != State::Broken && IsActive() && world; }
    void PortalFlash(float size);

protected:
    void Enabled() override { All.push_back(this); }
    void Disabled() override { std::erase(All, this); }

private:
    State state = State::Idle;
    Ref<Voxels::VoxelWorld> world;
    Ref<PointLight> lamp;
    Vec3 faceLocal{0}, outLocal{0};
    float popUntil = -1; ///< its lamp flares until then
};

} // namespace Korvane::Gameplay
