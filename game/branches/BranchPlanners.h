#pragma once
#include "game/branches/VaultBranches.h"
#include "game/building/Compass.h"
#include "game/common/SeededStream.h"

/// The planners of a vault's branches, in the order in which `Plan` calls them. All but the ring's throw the same dice by turns.
namespace Korvane::Monuments::VaultBranches {

using Building::Dir, Building::Heading, Building::HalfTurn;

inline constexpr float PanelDeg = 30; ///< of one of the hall's twelve panels; the first looks toward +z

void PlanExit(Layout& L); ///< a short tunnel at the hall's foot
/// A wing of halls and corridors beside the upper vault, toward `axis`; `gate`: with the way to the archive facility.
void PlanFacility(Layout& L, SeededStream& rng, Vec3 axis, bool gate, int difficultyTier);
/// A tunnel with chambers that winds away from a panel's mouth at height `y0`. The deep one has the gate at its end.
void PlanBurrow(Layout& L, SeededStream& rng, int panel, float y0, bool hive, bool deep, int difficultyTier);
/// Joins the first chambers of all burrows, and leads from there to the way out.
void PlanRing(Layout& L, int seed);

/// To the nearest half metre, where cells begin.
inline float Snap(float v) { return std::nearbyint(v * 2) / 2; }
inline float Radial(Vec3 p) { return std::sqrt(p.x * p.x + p.z * p.z); } ///< from the hall's axis
inline Vec3 Horizontal(Vec3 v) { return Normalised({v.x, 0, v.z}); }

} // namespace Korvane::Monuments::VaultBranches
