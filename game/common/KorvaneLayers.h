#pragma once

namespace Korvane {

/// The physics layers every subsystem puts objects on and casts against.
namespace KorvaneLayers {

inline constexpr int IgnoreRaycast = 2, Player = 8, Debris = 9, Flare = 10, Enemy = 11, Fragment = 12;
inline constexpr const char *PlayerName = "Player", *DebrisName = "Debris", *FlareName = "Flare", *EnemyName = "Enemy",
                            *FragmentName = "Fragment";

inline constexpr int IgnoreBit = 1 << IgnoreRaycast, PlayerBit = 1 << Player, DebrisBit = 1 << Debris;
inline constexpr int FlareBit = 1 << Flare, EnemyBit = 1 << Enemy, FragmentBit = 1 << Fragment;

inline constexpr int PlayerWeaponMask = ~(IgnoreBit | PlayerBit | DebrisBit | FlareBit);
inline constexpr int EnemyBoltMask = ~(IgnoreBit | DebrisBit | FlareBit | FragmentBit);
inline constexpr int StructureMask = PlayerWeaponMask & ~FragmentBit;
inline constexpr int WallMask = StructureMask & ~EnemyBit;
inline constexpr int SparkCollisionMask = WallMask;
inline constexpr int DynamicImpulseMask = ~(IgnoreBit | EnemyBit);
static_assert(PlayerWeaponMask == -1797 && EnemyBoltMask == -5637 && StructureMask == -5893 && WallMask == -7941 &&
              DynamicImpulseMask == -2053);

/// Debris meets only the level; wreckage passes through enemies and other wreckage. Runs before the first scene.
void ApplyCollisionMatrix();

} // namespace KorvaneLayers
} // namespace Korvane
