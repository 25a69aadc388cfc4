#pragma once
#include "game/building/MonumentKit.h"
#include "game/monuments/MonumentGardenBuilder.h"

/// Styles and shapes that the garden's monuments share.
namespace Korvane::Monuments::MonumentGardenBuilder {

namespace Styles {
using Style = MonumentKit::Style;
using enum Voxels::VoxelType;

inline constexpr Style Mass = Style::Make(MonumentPattern::Recess, Obsidian, LatticeAmber, Graphite, Slate);
inline constexpr Style Plate = Style::Make(MonumentPattern::Recess, Graphite, LatticeAmber, Obsidian, Slate);
constexpr Style Bays(float pitch) { return Style::Make(MonumentPattern::Bays, Graphite, SlitWhite, Obsidian, Slate, pitch); }
constexpr Style Slits(float pitch) { return Style::Make(MonumentPattern::Slits, Obsidian, SlitWhite, Graphite, Slate, pitch); }
constexpr Style Glow(Voxels::VoxelType accent) { return Style::Make(MonumentPattern::Glow, accent, accent); }
constexpr Style Rock(float band) { return Style::Make(MonumentPattern::Strata, BasaltA, BasaltB, SeamGold, BasaltA, band); }
} // namespace Styles

/// One monument, listed in the report; none when it would take too many cells.
Voxels::VoxelWorld* Make(SceneObject& root, Report& R, const MonumentKit& kit, Vec3 pos, Quat rot, float vs, bool aligned,
                         bool clipGround = true);

/// Rises in steps, each narrower than the last and off its middle.
void SetbackTower(MonumentKit& kit, Vec3 basePos, float halfX, float halfZ, float height, int stages, uint32_t seed,
                  const MonumentKit::Style& body, const MonumentKit::Style& skirt = Styles::Mass);
/// A wedge that rises from nothing at -x to its full height at +x.
MonumentKit Blade(const std::string& name, float length, float height, float halfThick, const MonumentKit::Style& style);
Quat AlongAxis(Vec3 dir); ///< turns what stands upright that way

void BuildGate(SceneObject& root, Report& R);
void BuildSpireAndBridge(SceneObject& root, Report& R);
void BuildBlades(SceneObject& root, Report& R);
void BuildTwist(SceneObject& root, Report& R);
void BuildCourtyard(SceneObject& root, Report& R);
void BuildComparisonRow(SceneObject& root, Report& R);
void BuildHorizon(SceneObject& root, Report& R);

} // namespace Korvane::Monuments::MonumentGardenBuilder
