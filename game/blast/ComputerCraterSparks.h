#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Weapons {

/// A crater in a screen or a machine that goes on sparking for some seconds.
class ComputerCraterSparks : public Component {
public:
    static constexpr int MaxActive = 20;

    /// Starts one, or keeps one that is already there alive.
    static void Spawn(Vec3 point, Vec3 normal, float radius);
    /// A direction at random along a surface.
    static Vec3 Across(Vec3 normal);

    inline static std::vector<Ref<ComputerCraterSparks>> Active;

protected:
    void Update() override;

private:
    Vec3 point{0}, normal{0};
    float radius = 0, life = 0, nextSpark = 0;
};

} // namespace Korvane::Weapons
