#include "game/branches/BranchPlanners.h"

namespace Korvane::Monuments::VaultBranches {

Bounds Branch::Extent() const
{
    Bounds all;
    for (const BranchPrim& prim : prims)
        all.Add(prim.Around());
    return all;
}

Branch::Grid Branch::Cells() const
{
    const Bounds all = Extent().Grown(margin);
    const Vec3 from{all.min.x, std::max(all.min.y, yMin), all.min.z}, to{all.max.x, std::min(all.max.y, yMax), all.max.z};
    const Vec3 corner = glm::floor(from / VoxelSize) * VoxelSize;
    return {corner, Int3(glm::ceil((to - corner) / VoxelSize))};
}

VaultBranchFillJob Branch::Rock(Vec3 corner, Vec3 seedOffset) const
{
    return {prims, corner,     VoxelSize, seedOffset, style,          ownCenterDeg, ownHalfDeg, yMin,
            yMax,  ShellOuter, -20,       172,        VaultWallOuter, 171,          230,        EntryTunnel};
}

void PlanExit(Layout& L)
{
    L.mouths.push_back({0, 0, 4.75f, 5, 5.75f});
    L.exitPortal = {29, 6.5f, 110};
    L.exitFacing = Right;

    Branch b;
    b.name = "Extraction Tunnel (base level, 0.5 m)";
    b.style = VaultBranchFillJob::StyleFacility;
    b.ownHalfDeg = 40;
    b.yMin = -3;
    b.yMax = 17;
    b.margin = 3;
    b.prims = {BranchPrim::Box(BranchPrim::Room, {0, 5.5f, 103}, {5, 5, 12}),
               BranchPrim::Box(BranchPrim::Room, {8.5f, 5.5f, 110}, {13.5f, 5, 5}),
               BranchPrim::Box(BranchPrim::Room, {29, 7, 110}, {7, 6.5f, 7})};
    for (const Vec3 at : {Vec3{0, 9, 96}, Vec3{0, 9, 104}, Vec3{0, 9, 112}, Vec3{14, 9, 110}})
        b.lights.push_back({at, Amber, 8, 13});
    b.lights.push_back({{29, 11.5f, 110}, Amber, 14, 18});
    b.viewFrom = {0, 6, 70};
    b.viewTo = {0, 5, 110};
    L.branches.push_back(std::move(b));
}

Layout Plan(int seed, int difficultyTier)
{
    SeededStream rng(PairHash(static_cast<uint32_t>(seed), static_cast<uint32_t>(17 * difficultyTier + 23063)));
    Layout L;
    L.seed = seed;
    PlanExit(L);
    PlanFacility(L, rng, Left, true, difficultyTier);
    PlanFacility(L, rng, Forward, false, difficultyTier);

    std::array panels{1, 2, 3, 4, 5, 7, 8, 9, 10, 11}; // 0 is the exit, 6 the entry
    for (int i = static_cast<int>(panels.size()) - 1; i > 0; --i)
        std::swap(panels[i], panels[rng.Below(i + 1)]);
    const int burrows = difficultyTier <= 2 ? 6 : difficultyTier <= 5 ? 7 : 8;
    for (int i = 0; i < burrows; ++i) {
        const bool deep = i == 0;
        const float y0 = Snap(deep ? rng.Range(32.0f, 40.0f) : rng.Range(40.0f, 128.0f));
        PlanBurrow(L, rng, panels[i], y0, deep || i % 2 == 1, deep, difficultyTier);
    }
    PlanRing(L, seed);
    return L;
}

} // namespace Korvane::Monuments::VaultBranches
