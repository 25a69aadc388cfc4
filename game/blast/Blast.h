#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Weapons {

class IBlastTarget;
struct MissileProfile;

/// Every shot and every explosion ends here: cells go, debris flies, bodies are thrown, it flashes and smokes, and drones hear
/// it. It makes no sound and by itself hurts no pilot: both are up to the caller. A blast may set off others while it carves, so
/// each works with data of its own.
///
/// `rules` hold what the caller knows about the shot, for example that it is another pilot's. Each function adds what is typical
/// of its weapon. Functions that return a number return the number of destroyed cells.
namespace Blast {

using Voxels::Carved;
using Voxels::CarveRules;

// ---- Explosions -----------------------------------------------------------------------------------------------------

// What a canister of fuel does: `Canister`, `Impulse` over a larger radius, and harm to drones and pilots.
inline constexpr float CanisterRadius = 6, CanisterImpulse = 56;
inline constexpr float CanisterKillRadius = 9, CanisterDamageRadius = 18, CanisterShipDamage = 65;

/// How a crater looks. Enemies don't hear a crater that isn't shown.
struct Effects {
    float scale = 1;
    bool shown = true, whiteHot = false;
};
int Detonate(Vec3 point, Vec3 normal, float radius, int debrisBudget, CarveRules rules, Effects effects = {});
void Canister(Vec3 point, float radius, int debrisBudget, CarveRules rules, bool effects = true);
void Glare(Vec3 point); ///< a big warm flash
/// Tells enemies of a crater: its place, how far it is heard, and where they will look.
inline Event<Vec3, float, Vec3> Heard;
/// Throws every loose body in reach. `power` is its speed at the centre, in metres a second; pilots feel a share of it.
void Impulse(Vec3 point, float radius, float power, float pilotShare = 1);
void Push(MovingBody& body, Vec3 point, float radius, float power);
/// Shakes the viewer's craft, the harder the nearer it is.
void Shake(Vec3 point, float reach, float strength);
/// Whether the blast of something that stands at one end reaches the other: neither counts as an obstacle.
bool ClearBlastLine(Vec3 from, Vec3 to, const SceneObject* source, const SceneObject* target);
/// Harm to the pilot, if nothing solid but `source` lies between: all of it within `killRadius`, none at `damageRadius`.
void HurtPilot(Vec3 point, const SceneObject* source, float killRadius, float damageRadius, float maxDamage);

// ---- Hits of weapons ------------------------------------------------------------------------------------------------

inline constexpr float RailRadius = 0.45f, RailDepth = 12, RailRange = 300;
inline constexpr float MegaShock = 16; ///< how far a mega missile shakes drones

int PlasmaHit(Vec3 point, Vec3 normal, float radius, int debris, float scale, CarveRules rules);
void Pulse(Vec3 point, Vec3 normal, float radius, int debrisBudget, Vec3 travelDir, const CarveRules& rules);
int MissileHit(Vec3 point, Vec3 normal, Vec3 travelDir, const MissileProfile& p, CarveRules rules);
int Rail(Vec3 origin, Vec3 dir, Vec3& end, CarveRules rules);

/// What one tick of the cutting beam may do, and what it did.
struct Beam {
    float maxRange, maxSolidDepth, radius; ///< metres
    int debrisBudget;
};
struct Bored {
    int carved = 0;
    Vec3 endPoint{0}, firstEntry{0};
    bool hitNonCarvable = false;
};
Bored Bore(Vec3 origin, Vec3 dir, const Beam& beam, CarveRules rules);
/// An enemy's bolt in a wall; with a tick of more than 0 seconds it melts around the hole too.
int Cut(Vec3 point, Vec3 normal, float radius, int debrisBudget, float meltTick);
/// An arc that strikes into a drone's body.
int Zap(Voxels::VoxelWorld* body, Vec3 from, Vec3 center, float bodyRadius, float radius);
/// Whether nothing lies between but the drone itself and the one that passes the shot on.
bool ClearLine(Vec3 from, const IBlastTarget& enemy, const IBlastTarget* via = nullptr);

// ---- What they are made of ------------------------------------------------------------------------------------------

inline constexpr float NearDistance = 30, FarDistance = 60; ///< metres from the eye
inline constexpr float MaxDebrisSize = 0.3f;

/// 0 near, 1 far, 2 so far that effects which nobody would see are left out.
int LodTier(Vec3 point);
inline float FarGlow(int tier) { return tier == 2 ? 1.8f : 1; } ///< brighter flashes stand in for what is left out
/// How much of a flash is left if it bursts right before the eye: all of it would bleach the wall that the pilot shoots through.
float NearGlow(Vec3 point);
int Budget(int budget, int tier);
int CarveLod(Vec3 center, float radius, int tier, CarveRules rules, Carved& carved);
void SpawnDebris(const Carved& carved, Vec3 center, Vec3 normal, int budget, float speedMin, float speedMax,
                 bool whiteHot = false);
/// Screens and machines that were hit go on sparking.
void SparkComputerSurface(const Carved& carved, Vec3 point, Vec3 normal, float radius);

} // namespace Blast
} // namespace Korvane::Weapons
