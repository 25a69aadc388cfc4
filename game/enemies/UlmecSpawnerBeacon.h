#pragma once
#include "engine/core/Component.h"
#include "engine/core/Transform.h"
#include "game/common/Korvane.h"
#include "game/sectors/ISectorGuard.h"

#include <vector>

namespace Korvane::Gameplay {

/// A beacon on a wall that calls in enemies until it is broken or silenced.
class UlmecSpawnerBeacon : public Component, public Sandbox::ISectorGuard {
public:
    enum class State { Idle, Active, Broken, Silenced };

    static inline std::vector<Ref<UlmecSpawnerBeacon>> All; ///< the enabled ones; entries may have gone

    State Current() const { return state; }
    Vec3 Center() const override { return Pose().Position(); }
    bool HoldsAlarm() const override { return state == State::Idle || state == State::Active; }
    bool KeepsItsLamps() const override { return true; }

protected:
    void Enabled() override { All.push_back(this); }
    void Disabled() override { std::erase(All, this); }

private:
    State state = State::Idle;
};

} // namespace Korvane::Gameplay
