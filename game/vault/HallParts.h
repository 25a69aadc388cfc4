#pragma once
#include "game/vault/VaultKit.h"

/// Parts that all three halls have in common.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

/// One of the twelve walls. In its own frame x runs along the wall, y is the height in the level, and z leads from the middle of
/// the wall into the hall.
struct HallPanel {
    static constexpr int Count = 12;
    static constexpr float Corner = Apothem * Tan15;                         ///< there its inner face meets the next one's
    static constexpr float HalfWidth = (Apothem + WallThick) * Tan15 + 1.5f; ///< they overlap at the corners

    explicit HallPanel(int number);
    Vec3 ToLevel(Vec3 local) const { return pos + rot * local; }

    int number;
    Vec3 out, pos; ///< `out` of the hall
    Quat rot;
    float longer; ///< how much further odd ones reach up and down: no two end in one plane
};

/// Cuts a niche, the entry and the mouths of branches into the panel's kit. `extraInward`: how far cladding stands before the
/// wall.
void ApplyShellOpenings(SceneObject& root, Report& R, MonumentKit& kit, const HallPanel& panel, float extraInward = 0);
/// A square shaft up through the ceiling, framed and lit.
void CutWayUp(SceneObject& root, Report& R, MonumentKit& kit, float x, float z, float half, Color light);
void BuildSumpRamps(SceneObject& root, Report& R);

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
