/*
 * Holds the fixed recipe by which each sound plays and finds it by number. The table is a
 * compile-time constant, so it is ready before any other code runs, and its last column holds
 * functions, not clips: nothing is synthesised until somebody calls one. Jitters are shares of the
 * row's own value: a pitch of 1.3 with 0.08 ranges from about 1.2 to 1.4. A sound that serves as
 * another's layer has no layer itself, so one play adds at most one more sound. FindSpec relies on
 * the order of the rows, which the assertion below the table guards while compiling.
 */
#include "game/audio/SoundSpecs.h"

#include "game/audio/ProceduralAudio.h"

namespace Korvane::Audio {
namespace {

using enum SoundId;
namespace ProceduralAudio = Gameplay::ProceduralAudio;

// clang-format off
constexpr Spec Specs[] = {
    // id               volume pitch  ± pitch ± vol. from to m voices every s layer      stand-in
    {CutterStart,       0.5f,  1,     0.04f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {CutterLoop,        0.45f, 1,     0.04f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {CutterCrackle,     0.45f, 1,     0.1f,  0.08f, 3,  35,  2, 0.18f, None,          nullptr},
    {HeavyFire,         0.55f, 1,     0.05f, 0.08f, 0,  0,   3, 0,     HeavyThump,    nullptr},
    {HeavyImpact,       1,     1,     0.08f, 0.08f, 12, 120, 4, 0,     HeavyThump,    nullptr},
    {HeavyThump,        0.38f, 1,     0.06f, 0.08f, 10, 90,  4, 0,     None,          nullptr},
    {Collapse,          0.9f,  1,     0.06f, 0.08f, 10, 110, 2, 0.5f,  CollapseThump, nullptr},
    {CollapseThump,     0.8f,  1,     0.06f, 0.08f, 10, 90,  2, 0,     None,          nullptr},
    {CrystalShatter,    0.8f,  1.3f,  0.08f, 0.08f, 4,  60,  4, 0,     None,          nullptr},
    {FixtureOut,        0.7f,  1,     0.06f, 0.08f, 4,  50,  4, 0,     CutterCrackle, nullptr},
    {DroneShot,         0.6f,  1,     0.07f, 0.08f, 6,  70,  4, 0,     None,          ProceduralAudio::EnemyShot},
    {DroneExplode,      1,     1,     0.06f, 0.08f, 12, 120, 3, 0,     HeavyThump,    nullptr},
    {ShieldHit,         0.6f,  1,     0.05f, 0.06f, 0,  0,   3, 0,     None,          ProceduralAudio::ShieldHit},
    {HullHit,           0.9f,  1,     0.04f, 0.06f, 0,  0,   3, 0,     HullHitRattle, ProceduralAudio::HullHit},
    {HullHitRattle,     0.5f,  1,     0.04f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {ShieldPickup,      0.6f,  1,     0.04f, 0.06f, 0,  0,   3, 0,     None,          ProceduralAudio::Pickup},
    {ShieldRegen,       0.3f,  1,     0.04f, 0.06f, 0,  0,   1, 0,     None,          nullptr},
    {ScannerPing,       0.55f, 1,     0,     0.06f, 0,  0,   3, 0,     None,          ProceduralAudio::Ping},
    {FlareLaunch,       0.5f,  1,     0.06f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {HeadlightOn,       0.35f, 1,     0.04f, 0.06f, 0,  0,   1, 0,     None,          nullptr},
    {HeadlightOff,      0.35f, 1,     0.04f, 0.06f, 0,  0,   1, 0,     None,          nullptr},
    {ReactorBlast,      1,     1,     0,     0.08f, 25, 250, 4, 0,     ReactorRumble, ProceduralAudio::Boom},
    {ReactorRumble,     0.8f,  1,     0,     0.06f, 0,  0,   3, 0,     None,          nullptr},
    {Alarm,             0.35f, 1,     0,     0.06f, 0,  0,   3, 0,     None,          ProceduralAudio::Alarm},
    {FacilityHum,       0.14f, 0.6f,  0,     0,     0,  0,   3, 0,     None,          nullptr},
    {CaveBed,           0.35f, 1,     0,     0,     0,  0,   3, 0,     None,          nullptr},
    {ThrustLoop,        0.5f,  1,     0.04f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {RetroLoop,         0.45f, 1,     0.04f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {AfterburnerKick,   0.7f,  1,     0.06f, 0.06f, 0,  0,   1, 0.3f,  None,          nullptr},
    {ShipDestroyed,     1,     1,     0,     0.06f, 0,  0,   3, 0,     HeavyThump,    nullptr},
    {MissileLaunch,     0.9f,  1,     0.05f, 0.06f, 0,  0,   2, 0,     None,          nullptr},
    {MissileLoop,       0.55f, 1,     0.06f, 0.08f, 3,  60,  4, 0,     None,          nullptr},
    {MissileBlast,      1,     1,     0.06f, 0.08f, 18, 180, 3, 0,     MissileThump,  nullptr},
    {MissileThump,      0.9f,  1,     0.04f, 0.08f, 14, 140, 3, 0,     None,          nullptr},
    {KeycardPickup,     0.75f, 1,     0.02f, 0.06f, 0,  0,   2, 0,     None,          nullptr},
    {ShardPickup,       0.65f, 1,     0.05f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {DoorOpen,          0.85f, 1,     0.03f, 0.08f, 8,  75,  2, 0,     None,          nullptr},
    {GateOpen,          0.9f,  1,     0.02f, 0.08f, 10, 95,  2, 0,     None,          nullptr},
    {EnemyAlert,        0.75f, 1,     0.02f, 0.03f, 0,  0,   1, 1.5f,  None,          nullptr},
    {IndestructibleHit, 0.7f,  1,     0.08f, 0.08f, 6,  60,  3, 0.16f, None,          nullptr},
    {ReactorHum,        0.55f, 0.75f, 0,     0,     8,  65,  4, 0,     None,          nullptr},
    {HiveSquelch,       1,     0.82f, 0.1f,  0.08f, 12, 100, 3, 0.18f, None,          nullptr},
    {EnemyDetect,       0.82f, 1,     0.08f, 0.08f, 10, 85,  3, 0.6f,  None,          nullptr},
    {RailFire,          0.9f,  1,     0.04f, 0.06f, 0,  0,   2, 0,     HeavyThump,    nullptr},
    {ArcLoop,           0.5f,  1,     0.04f, 0.06f, 0,  0,   3, 0,     None,          nullptr},
    {LockTone,          0.4f,  1,     0,     0.06f, 0,  0,   1, 0.35f, None,          nullptr},
    {StaticBurst,       0.3f,  1,     0.15f, 0.2f,  0,  0,   2, 0,     None,          nullptr},
    {LowHull,           0.35f, 1,     0,     0,     0,  0,   1, 0,     None,          ProceduralAudio::LowHull},
    {CanisterBlast,     1,     1,     0.04f, 0.08f, 14, 140, 2, 0,     None,          nullptr},
    {LowShield,         0.45f, 1,     0,     0,     0,  0,   1, 0,     None,          ProceduralAudio::LowShield},
    {ArcHazard,         0.9f,  1,     0,     0,     6,  65,  3, 0,     None,          nullptr},
    {HiveBed,           0.35f, 1,     0,     0,     0,  0,   3, 0,     None,          nullptr},
};
// clang-format on

static_assert(
    [] {
        // Walks the table while compiling. The first row must have number 1, because None has no
        // row, and each further row one more than the row before. Two swapped rows, a doubled one
        // or a gap stop the build; otherwise FindSpec would hand out the settings of a different
        // sound without any sign of it.
        int32_t expected = 1;
        for (const Spec& row : Specs)
            if (static_cast<int32_t>(row.id) != expected++)
                return false;
        // After the last row the counter stands one past that row's number, so with 52 rows it is
        // 53 and must equal End. This catches a sound added at the end of the enum without a row,
        // which the loop alone would let through.
        return SoundId{expected} == End;
    }(),
    "one row a sound, in the order of the numbers");

} // namespace

// Takes the row straight from the number, without a search. The pointer leads into the constant
// table, so it stays valid for the whole run and callers may keep it.
const Spec* FindSpec(SoundId id)
{
    // Numbers start at 1 and rows at 0. For None the subtraction wraps round to the largest
    // size_t, and a negative number turns into a huge one as well, so the single comparison below
    // refuses both ends of the range: 0 becomes the largest value, 1 becomes row 0, 52 becomes row
    // 51, and End, 53, becomes row 52, which is already too far.
    const size_t row = static_cast<size_t>(id) - 1;
    // Callers must be ready for null, since a number from outside the enum ends here too.
    return row < std::size(Specs) ? &Specs[row] : nullptr;
}

} // namespace Korvane::Audio
