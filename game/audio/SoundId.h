/*
 * Gives each sound a fixed number, running without gaps from 1 to 52. The spec table is indexed by
 * these numbers and its build check demands a row for each, so a new name needs a row at the same
 * place there.
 */
#pragma once
#include <cstdint>

namespace Korvane {
namespace Audio {

/// Every sound of the game. The numbers are those of the sound bank's file.
enum class SoundId : int32_t {
    None,
    CutterStart,
    CutterLoop,
    CutterCrackle,
    HeavyFire,
    HeavyImpact,
    HeavyThump,
    Collapse,
    CollapseThump,
    CrystalShatter,
    FixtureOut,
    DroneShot,
    DroneExplode,
    ShieldHit,
    HullHit,
    HullHitRattle,
    ShieldPickup,
    ShieldRegen,
    ScannerPing,
    FlareLaunch,
    HeadlightOn,
    HeadlightOff,
    ReactorBlast,
    ReactorRumble,
    Alarm,
    FacilityHum,
    CaveBed,
    ThrustLoop,
    RetroLoop,
    AfterburnerKick,
    ShipDestroyed,
    MissileLaunch,
    MissileLoop,
    MissileBlast,
    MissileThump,
    KeycardPickup,
    ShardPickup,
    DoorOpen,
    GateOpen,
    EnemyAlert,
    IndestructibleHit,
    ReactorHum,
    HiveSquelch,
    EnemyDetect,
    RailFire,
    ArcLoop,
    LockTone,
    StaticBurst,
    LowHull,
    CanisterBlast,
    LowShield,
    ArcHazard,
    HiveBed,
    // One past the last sound. New names go right before it: further up they would shift the
    // numbers that existing banks hold.
    End
};

} // namespace Audio

using Audio::SoundId;

} // namespace Korvane
