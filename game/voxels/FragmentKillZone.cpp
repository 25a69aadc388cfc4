#include "game/voxels/FragmentKillZone.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/common/CollapseBudget.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

void FragmentKillZone::ResetStatics()
{
    CombatActive.clear();
    ActiveKillY = DefaultKillY;
}
static const Hooks::Anew atLoad(FragmentKillZone::ResetStatics);

void FragmentKillZone::RegisterCombatFragment()
{
    if (combatExpiry)
        return;
    combatExpiry = true;
    CombatActive.push_back(*this);
    const size_t cap = Gameplay::CollapseBudget::IsHeavyCollapseActive() ? MaxCombatFragments / 2 : MaxCombatFragments;
    while (CombatActive.size() > cap) {
        const Ref<FragmentKillZone> oldest = CombatActive.front();
        CombatActive.erase(CombatActive.begin());
        if (oldest)
            oldest->Remove();
    }
}

void FragmentKillZone::CancelCombatExpiry()
{
    if (!combatExpiry)
        return;
    combatExpiry = false;
    std::erase(CombatActive, this);
    Pose().SetLocalScale(1);
}

void FragmentKillZone::Update()
{
    if (Pose().Position().y < ActiveKillY)
        return Remove();
    if (!combatExpiry)
        return;
    age += Time::Delta();
    if (age >= CombatLifetime)
        return Remove();
    if (age > CombatLifetime - ShrinkWindow)
        Pose().SetLocalScale(std::max(0.01f, (CombatLifetime - age) / ShrinkWindow));
}

void FragmentKillZone::Remove()
{
    Object().SetActive(false);
    if (auto* world = Object().Get<VoxelWorld>())
        world->ReleaseNative();
    Object().Destroy();
}

void FragmentKillZone::Destroyed()
{
    if (combatExpiry)
        std::erase(CombatActive, this);
}

} // namespace Korvane::Voxels
