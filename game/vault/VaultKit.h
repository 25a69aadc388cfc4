#pragma once
#include "engine/render/Light.h"
#include "game/building/Compass.h"
#include "game/building/MonumentKit.h"
#include "game/vault/AncientFusionVaultBuilder.h"

/// Tools that the stages of the vault's builder share: measures of the hall, surface styles, and the ways to make a piece, a
/// light, a beacon. The hall stands about the vertical axis through the origin; pilots enter from −z.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

inline constexpr float Apothem = 84, WallThick = 8; ///< of the twelve wall panels, inside
inline constexpr float BasinY = -5, WallBottom = -15;
inline constexpr float CeilingY = 165, CeilingTop = 172, VaultRoofY = 222;
inline constexpr float BoreRadius = 30;   ///< through the ceiling, into the upper vault
inline constexpr float VaultHalf = 44;    ///< of the square upper vault
inline constexpr float Tan15 = 0.267949f; ///< half a panel's angle
inline constexpr int EntryPanel = 6;
inline constexpr int AlcovePanels[]{1, 2, 4, 5, 7, 8, 10, 11};
inline constexpr Vec2 Vents[]{{52, 36}, {42, -44}}; ///< wells through the standard ceiling, x and z

/// Pieces whose boxes meet are moved apart by multiples of this: faces in one plane would flicker.
inline constexpr Vec3 Seat{0.018f, 0.02f, 0.016f};

inline constexpr Color Gold{1, 0.74f, 0.42f, 1}, IceBlue{0.486f, 0.784f, 1, 1}, Crimson{0.68f, 0.14f, 1, 1},
    Amber{1, 0.55f, 0.18f, 1};
inline constexpr Color CeladonRay{0.56f, 0.9f, 0.86f, 1}, CeladonCore{0.78f, 0.96f, 1, 1};
inline constexpr Color IceDaylightRay{0.68f, 0.86f, 1, 1}, IceDaylightCore{0.88f, 0.95f, 1, 1};

/// Surfaces, of the materials that make the vault one place.
namespace Styles {
using Style = MonumentKit::Style;
using MonumentPattern::Bays, MonumentPattern::GroundGrid, MonumentPattern::Recess, MonumentPattern::Slits, MonumentPattern::Solid,
    MonumentPattern::Strata;
using enum Voxels::VoxelType;

inline constexpr Style Plate = Style::Make(Recess, Graphite, LatticeAmber, Obsidian, Slate);
inline constexpr Style Mass = Style::Make(Recess, Obsidian, LatticeAmber, Graphite, Slate);
inline constexpr Style CharcoalPlate = Style::Make(Recess, Charcoal, LatticeAmber, Obsidian, Graphite);
inline constexpr Style Hull = Style::Make(Recess, SpireWindows, LatticeAmber, Obsidian, Graphite);
inline constexpr Style SteelTrim = Style::Make(Recess, CoreSteel, LatticeAmber, Obsidian, Charcoal);
inline constexpr Style MonolithRib = Style::Make(Recess, MonolithSteel, LatticeAmber, Obsidian, Charcoal);
inline constexpr Style TitaniumCladding = Style::Make(Recess, PanelLight, LatticeAmber, Obsidian, CoreSteel);
inline constexpr Style Paint = Style::Make(Solid, PanelLight, LatticeAmber, SeamGold, CoreSteel);
inline constexpr Style ObsidianSolid = Style::Make(Solid, Obsidian, LatticeAmber, SeamGold, Obsidian);
inline constexpr Style FriezeConcrete = Style::Make(Solid, Slate, LatticeAmber, SeamGold, Charcoal);
inline constexpr Style ServerRackBay = Style::Make(Solid, ServerWall, LatticeAmber, SeamGold, Obsidian);
inline constexpr Style Tank = Style::Make(Strata, Charcoal, CoreSteel, SeamGold, Graphite, 3.2f);
inline constexpr Style DeckSlits = Style::Make(Slits, Graphite, AccentStrip, Obsidian, Slate, 2.5f);
inline constexpr Style SkyCyanPanel = Style::Make(GroundGrid, SkyPanel, TrimCyan, SeamGold, Charcoal, 3);
constexpr Style Glow(Voxels::VoxelType t) { return Style::Make(MonumentPattern::Glow, t, t, SeamGold, t); }
constexpr Style Rock(float band) { return Style::Make(Strata, BasaltA, BasaltB, SeamGold, BasaltA, band); }
constexpr Style WallBays(float pitch) { return Style::Make(Bays, Graphite, Charcoal, Obsidian, Charcoal, pitch); }
constexpr Style SkyGrid(float pitch) { return Style::Make(GroundGrid, SkyPanel, Graphite, SeamGold, Charcoal, pitch); }
} // namespace Styles

inline bool CollectFaceStats = false; ///< the report counts faces too

/// A piece of the vault, listed in the report; none when the kit gives no world. `traits`: what it is, as in `VaultPart`.
Voxels::VoxelWorld* Make(SceneObject& root, Report& R, const MonumentKit& kit, Vec3 pos, Quat rot, float vs, bool aligned,
                         unsigned traits = 0);
void Record(Report& R, const Voxels::VoxelWorld& world, std::string name, int64_t ms, bool aligned);

/// `alarm`: the lamp pulses red in an escape.
PointLight& AddLight(SceneObject& root, Report& R, const std::string& name, Vec3 pos, Color color, float intensity, float range,
                     bool alarm = true);
SpotLight& AddSpot(SceneObject& root, Report& R, const std::string& name, Vec3 pos, Vec3 dir, Color color, float intensity,
                   float range, float spotAngle, bool shadows, bool alarm);
float Fill(float intensity, float keep); ///< of a lamp that keeps a share of its light on backup power

/// A niche from which drones come, looking along its own +z.
void Beacon(SceneObject& root, Report& R, const std::string& name, Vec3 pos, Quat rot);

using Building::Dir;
void Glitching(Voxels::VoxelWorld* world);
/// The piece comes down in stages, and everything that hangs under `root` from that child on goes with it.
void Falls(Voxels::VoxelWorld* world, SceneObject& root, int from);
bool StepDownCeilingInterface(Voxels::VoxelWorld* world, float ceilingY);
void RimFloods(SceneObject& root, Report& R);

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
