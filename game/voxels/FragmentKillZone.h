#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Voxels {

/// Removes a loose piece that fell out of the level. Wreckage of enemies also has a time limit, and only so much of it
/// may lie about.
class FragmentKillZone : public Component {
public:
    static constexpr int MaxCombatFragments = 30;
    static constexpr float CombatLifetime = 30, ShrinkWindow = 0.6f; ///< seconds
    static constexpr float DefaultKillY = -60;

    inline static float ActiveKillY = DefaultKillY;                ///< height below which pieces are gone
    inline static std::vector<Ref<FragmentKillZone>> CombatActive; ///< oldest first
    static void ResetStatics();

    /// From now on the piece counts as wreckage; the oldest wreck makes room for it.
    void RegisterCombatFragment();
    void CancelCombatExpiry();

protected:
    void Update() override;
    void Destroyed() override;

private:
    void Remove();

    bool combatExpiry = false;
    float age = 0;
};

} // namespace Korvane::Voxels
