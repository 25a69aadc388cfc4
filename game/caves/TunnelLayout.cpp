#include "game/caves/TunnelBuilder.h"

#include "game/building/Compass.h"

#include <algorithm>

namespace Korvane::Sandbox::TunnelBuilder {
namespace {

using Building::Dir;

constexpr int Sections = 11;  ///< caverns and squeezes by turns, beginning and ending with a cavern
constexpr float MostYaw = 75; ///< the cave never turns back on itself
constexpr float MostPitch = 40, MostHeight = 9, PitchBack = 12; ///< beyond that height it heads back

constexpr float RubbleLength = 2.4f, GrateLength = 0.26f;
constexpr float VaultRadius = 3.2f, VaultWall = 2.3f;
constexpr float WeakWallRadius = 2.3f;

/// Walks through the rock and leaves nodes behind.
class Walker {
public:
    Walker(CaveLayout& into, SeededStream& dice) : L(into), rng(dice) {}

    void AddNode(float r, float ys, Section kind, int section) { L.nodes.push_back({p, Dir(yaw, pitch), r, ys, kind, section}); }
    void Advance(float by) { p += Dir(yaw, pitch) * by; }
    void Turn(float by) { yaw = std::clamp(yaw + by, -MostYaw, MostYaw); }
    void Level(float share) { pitch *= share; }
    void Steer(float jitter)
    {
        pitch += rng.Range(-jitter, jitter);
        if (p.y > MostHeight)
            pitch = std::min(pitch, -PitchBack);
        if (p.y < -MostHeight)
            pitch = std::max(pitch, PitchBack);
        pitch = std::clamp(pitch, -MostPitch, MostPitch);
    }

private:
    CaveLayout& L;
    SeededStream& rng;
    Vec3 p{0};
    float yaw = 0, pitch = 0;
};

void WalkCavern(CaveLayout& L, Walker& walker, SeededStream& rng, int section)
{
    const bool first = section == 0, last = section == Sections - 1;
    const float scale = first ? 4.5f : last ? 8 : rng.Range(6.0f, 9.5f);
    const float stretch = first ? 1.1f : last ? 1.4f : rng.Range(1.2f, 1.55f);
    if (!first)
        walker.Advance(0.6f * scale);
    const int count = first ? 2 : rng.Range(2, 4);
    const int begin = static_cast<int>(L.nodes.size());
    for (int k = 0; k < count; ++k) {
        walker.AddNode(scale * rng.Range(0.85f, 1.05f), stretch, Section::Cavern, section);
        if (k == count - 1)
            break;
        walker.Turn(rng.Range(-30.0f, 30.0f));
        walker.Level(0.3f);
        walker.Steer(10);
        walker.Advance(scale * rng.Range(0.7f, 1.1f));
    }
    L.cavernMid.push_back(begin + 1);
    if (!last)
        walker.Advance(0.6f * scale);
}

/// Returns the node behind which the squeeze runs straight for a plug, or −1 when none was asked for.
int WalkSqueeze(CaveLayout& L, Walker& walker, SeededStream& rng, int section, bool plugged)
{
    const int count = rng.Range(4, 7);
    int sharpTurn = rng.Range(1, count - 1);
    const int plug = plugged ? count / 2 : -1;
    if (sharpTurn == plug)
        sharpTurn += plug == count - 1 ? -1 : 1;
    const int begin = static_cast<int>(L.nodes.size());
    for (int k = 0; k < count; ++k) {
        walker.AddNode(rng.Range(1.7f, 2.4f), 1, Section::Squeeze, section);
        if (k == plug) {
            walker.Advance(3.4f);
            continue;
        }
        float turn = k == sharpTurn ? rng.Range(55.0f, 85.0f) : rng.Range(-30.0f, 30.0f);
        if (k == sharpTurn && !rng.Coin())
            turn = -turn;
        walker.Turn(turn);
        walker.Steer(22);
        walker.Advance(rng.Range(2.6f, 3.4f));
    }
    return plugged ? begin + plug : -1;
}

void AddPlug(CaveLayout& L, int node, float length, TunnelCapsule::Kind kind, Vec3& center, Vec3& axis)
{
    const Node &a = L.nodes[node], &b = L.nodes[node + 1];
    axis = Normalised(b.pos - a.pos);
    center = (a.pos + b.pos) * 0.5f;
    const float radius = std::max(a.r, b.r) + 1.5f; // closes the whole tunnel
    L.capsules.push_back({{center - axis * (length / 2), center + axis * (length / 2), radius, radius}, kind});
}

/// A hidden chamber beside one of the middle caverns, behind rock that glows with ore.
void AddVault(CaveLayout& L)
{
    std::vector<int> candidates(L.cavernMid.begin() + 1, L.cavernMid.end() - 1);
    std::stable_sort(candidates.begin(), candidates.end(), [&](int a, int b) { return L.nodes[a].r > L.nodes[b].r; });
    for (const int candidate : candidates) {
        const Node& at = L.nodes[candidate];
        const Vec3 right = at.Side();
        for (const Vec3 side : {right, -right}) {
            const Vec3 vault = at.pos + side * (at.r + VaultWall + VaultRadius);
            const bool free = std::all_of(L.nodes.begin(), L.nodes.end(), [&](const Node& node) {
                return glm::length(vault - node.pos) - node.r - VaultRadius >= (node.section == at.section ? 2.1f : 3.0f);
            });
            if (!free)
                continue;
            L.capsules.push_back({{vault, vault + side * 0.5f, VaultRadius, VaultRadius, 1.2f}, TunnelCapsule::Cavity});
            L.capsules.push_back(
                {{at.pos + side * (at.r - 0.5f), vault - side * 2.7f, WeakWallRadius, WeakWallRadius}, TunnelCapsule::OreBoost});
            L.hasVault = true;
            L.vaultCenter = vault;
            L.vaultWallFrom = at.pos + side * (0.35f * at.r);
            return;
        }
    }
}

/// A thin wall where two far parts of the route pass close to each other: the farther apart, the better the find.
void AddShortcut(CaveLayout& L)
{
    int bestFrom = -1, bestTo = -1, bestSections = 0;
    float bestGap = 0;
    const int count = static_cast<int>(L.nodes.size());
    for (int i = 0; i < count; ++i)
        for (int j = i + 1; j < count; ++j) {
            const Node &a = L.nodes[i], &b = L.nodes[j];
            const int sections = b.section - a.section;
            const float gap = glm::length(b.pos - a.pos) - a.r - b.r;
            if (sections <= 1 || gap < 1.5f || gap > 4.5f)
                continue;
            if (sections > bestSections || (sections == bestSections && gap < bestGap)) {
                bestFrom = i, bestTo = j;
                bestSections = sections;
                bestGap = gap;
            }
        }
    if (bestFrom < 0)
        return;
    const Node &a = L.nodes[bestFrom], &b = L.nodes[bestTo];
    const Vec3 way = Normalised(b.pos - a.pos);
    L.capsules.push_back(
        {{a.pos + way * (a.r - 0.5f), b.pos - way * (b.r - 0.5f), WeakWallRadius, WeakWallRadius}, TunnelCapsule::OreBoost});
    L.hasShortcut = true;
    L.shortcutFrom = a.pos + way * (0.35f * a.r);
    L.shortcutTo = b.pos;
}

} // namespace

bool TooClose(const std::vector<Vec3>& points, Vec3 p, float dist)
{
    return std::any_of(points.begin(), points.end(), [&](Vec3 point) { return glm::length(point - p) < dist; });
}

CaveLayout Generate(int seed)
{
    CaveLayout L;
    L.seed = seed;
    SeededStream rng = CaveDice(seed, 1);
    Walker walker(L, rng);
    int rubble = -1, grate = -1;
    for (int section = 0; section < Sections; ++section) {
        if (section % 2 == 0)
            WalkCavern(L, walker, rng, section);
        else if (section / 2 == 1)
            rubble = WalkSqueeze(L, walker, rng, section, true);
        else if (section / 2 == 3)
            grate = WalkSqueeze(L, walker, rng, section, true);
        else
            WalkSqueeze(L, walker, rng, section, false);
    }

    for (size_t i = 0; i + 1 < L.nodes.size(); ++i) {
        const Node &a = L.nodes[i], &b = L.nodes[i + 1];
        L.capsules.push_back({{a.pos, b.pos, a.r, b.r, (a.ys + b.ys) / 2}, TunnelCapsule::Cavity});
        L.pathLength += glm::length(b.pos - a.pos);
    }
    L.exit = L.nodes.back().pos;
    AddPlug(L, rubble, RubbleLength, TunnelCapsule::Rubble, L.rubbleCenter, L.rubbleAxis);
    AddPlug(L, grate, GrateLength, TunnelCapsule::Grate, L.grateCenter, L.grateAxis);
    AddVault(L);
    AddShortcut(L);
    return L;
}

} // namespace Korvane::Sandbox::TunnelBuilder
