#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/enemies/VoxelDroneAI.h"

#include <span>

namespace Korvane::Gameplay {

/// The kinds of enemies, from the one that comes in swarms to the one that comes once.
enum class UlmecTier { Scout, Stalker, Sentinel, Archon, FusionBoss, HiveMother, EyeCluster, Juggernaut };

/// Everything by which kinds of enemies differ. The numbers stand in UlmecTier.cpp.
struct UlmecKind {
    const char *name, *label; ///< of its object, and on the scanner
    const char* stamp;        ///< resource of its body; empty: made in code
    float radius, scale;      ///< metres; of its body's cells
    struct {
        int rail, mega, plasma, missile;
    } coreShots;                                       ///< shots that a boss's core takes; 0: no boss
    std::span<const VoxelDroneAI::CombatStyle> styles; ///< drawn from in turn
    struct {
        float detect, lose, search, hearing, alarmDelay, help;
    } senses;
    struct {
        float distance, speed, acceleration, turn, patrol, strafe;
    } flight;
    struct {
        float ferocity, range;
        int barrels, burst;
        float interval;
        Vec2 cooldown;
        float speed, damage, spread, lead, firstShot;
    } guns;

    static const UlmecKind& Of(UlmecTier tier);
    bool IsBoss() const { return coreShots.rail > 0; }
    /// Everything but its style, its muzzles and where it stands.
    void Tune(VoxelDroneAI& ai) const;
};

} // namespace Korvane::Gameplay
