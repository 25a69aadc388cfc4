#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

namespace {

constexpr float BreakShare = 0.42f;   ///< a boss dies with this share of its core cells left
constexpr float FacingImpact = 0.35f; ///< how much the shock prefers the side that was hit

} // namespace

void VoxelWorld::SetBossCore(int railShots, int megaShots, int plasmaShots, int missileShots)
{
    BossRailShots = railShots;
    BossMegaShots = megaShots;
    BossPlasmaShots = plasmaShots;
    BossMissileShots = missileShots;
    bossCoreCount = 0;
    bossCoreMin = Dims;
    bossCoreMax = Int3{-1};
    for (int z = 0; z < Dims.z; ++z)
        for (int y = 0; y < Dims.y; ++y)
            for (int x = 0; x < Dims.x; ++x)
                if (const Int3 cell{x, y, z}; Get(cell) == VoxelType::RobotCore) {
                    bossCoreMin = glm::min(bossCoreMin, cell);
                    bossCoreMax = glm::max(bossCoreMax, cell);
                    ++bossCoreCount;
                }
    currentCoreCount = bossCoreCount;
    CoreBreakAt = Round(bossCoreCount * BreakShare);
    coreBudgetCarry = 0;
    coreBudgets = {};
}

float VoxelWorld::BossHealthFraction() const
{
    if (!IsInitialized() || !IsBoss() || coreDestroyedRaised)
        return 0;
    return Clamp01(static_cast<float>(currentCoreCount - CoreBreakAt) / std::max(bossCoreCount - CoreBreakAt, 1));
}

/// How many core cells a shot may still take; none when its kind isn't rationed. Fractions are carried over, so that the promised
/// number of shots kills whatever their holes look like.
int* VoxelWorld::CoreBudget(const CarveShot& shot)
{
    const auto shotsToKill = [&] {
        switch (shot.Kind()) {
        case ShotKind::Plasma: return BossPlasmaShots;
        case ShotKind::Missile: return BossMissileShots;
        case ShotKind::Rail: return BossRailShots;
        case ShotKind::Mega: return BossMegaShots;
        default: return 0;
        }
    }();
    if (shotsToKill <= 0)
        return nullptr;
    ShotBudget& budget = coreBudgets[shot.Id() % coreBudgets.size()];
    if (budget.shotId != shot.Id()) {
        const float due = coreBudgetCarry + shot.Power() * std::max(bossCoreCount - CoreBreakAt, 1) / shotsToKill;
        budget = {shot.Id(), Floor(due + 0.0001f)};
        coreBudgetCarry = due - budget.cells;
    }
    return &budget.cells;
}

/// A hit that spared the core shakes cells off it, from its outside and from the side that was hit.
int VoxelWorld::ApplyBossCoreShock(Vec3 impact, int count)
{
    struct Loose {
        Int3 cell;
        float score;
    };
    std::vector<Loose> found;
    const bool known = bossCoreMin.x <= bossCoreMax.x;
    const Int3 min = known ? bossCoreMin : Int3{0}, max = known ? bossCoreMax : Dims - 1;
    for (int z = min.z; z <= max.z; ++z)
        for (int y = min.y; y <= max.y; ++y)
            for (int x = min.x; x <= max.x; ++x)
                if (const Int3 cell{x, y, z}; Get(cell) == VoxelType::RobotCore) {
                    const Vec3 fromCentre = Vec3(cell) - Vec3(Dims) * 0.5f, fromImpact = Vec3(cell) - impact;
                    found.push_back({cell, glm::dot(fromCentre, fromCentre) - FacingImpact * glm::dot(fromImpact, fromImpact)});
                }
    std::stable_sort(found.begin(), found.end(), [](const Loose& a, const Loose& b) { return a.score > b.score; });
    count = std::clamp(count, 0, static_cast<int>(found.size()));
    for (int i = 0; i < count; ++i)
        ClearCell(found[i].cell);
    currentCoreCount = std::max(currentCoreCount - count, 0);
    return count;
}

void VoxelWorld::BreakCore(Vec3 at) { CoreDestroyed(*this, at); }

void VoxelWorld::RaiseCoreDestroyed()
{
    if (coreDestroyedRaised)
        return;
    coreDestroyedRaised = true;
    currentCoreCount = 0;
    CoreDestroyed(*this, GridCentre());
}

} // namespace Korvane::Voxels
