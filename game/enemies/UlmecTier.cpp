#include "game/enemies/UlmecTier.h"

namespace Korvane::Gameplay {
namespace {

using enum VoxelDroneAI::CombatStyle;

constexpr VoxelDroneAI::CombatStyle ScoutStyles[] = {Sneaky, Ambush, Sneaky, Aggressive, Ambush},
                                    StalkerStyles[] = {Aggressive, Sneaky, Ambush, Aggressive},
                                    SentinelStyles[] = {Aggressive, Ambush, Aggressive}, Heavy[] = {Juggernaut},
                                    Open[] = {Aggressive};

// clang-format off
constexpr UlmecKind Kinds[] = {
    // name, label, stamp,                                                          radius scale  shots on its core  styles
    //   detect lose search hearing alarm help | distance speed acceleration turn patrol strafe
    //   ferocity range barrels burst interval cooldown speed damage spread lead first shot
    {"Scout", "ULMEC SCOUT", "Stamps/ulmec_t1_scout",                               0.9f,  1,     {},                ScoutStyles,
        {36, 85, 6, 1, 1.5f, 95},     {11, 9.6f, 18.5f, 160, 5, 1},
        {0, 46, 1, 3, 0.11f, {0.8f, 1.35f}, 42, 5, 1.6f, 0.6f, 0.55f}},
    {"Stalker", "ULMEC STALKER", "Stamps/ulmec_t2_stalker",                         1.5f,  1,     {},                StalkerStyles,
        {44, 95, 6, 1, 1.5f, 95},     {14, 11.6f, 20, 166, 5, 1.05f},
        {0.3f, 50, 2, 4, 0.085f, {0.7f, 1.2f}, 52, 7, 1.6f, 0.8f, 0.55f}},
    {"Sentinel", "ULMEC SENTINEL", "Stamps/ulmec_t3_sentinel",                      1.85f, 1,     {},                SentinelStyles,
        {48, 100, 6, 1, 1.5f, 95},    {16, 6.4f, 11, 114, 5, 0.85f},
        {0.58f, 54, 2, 4, 0.14f, {0.9f, 1.45f}, 50, 7.5f, 2.4f, 0.75f, 0.55f}},
    {"Archon", "ULMEC CORE ARCHON", "Stamps/ulmec_t4_archon",                       2.85f, 1,     {3, 2, 12, 3},     Heavy,
        {68, 120, 6, 1, 1.5f, 110},   {22, 5.4f, 7, 82, 5, 0.7f},
        {1.08f, 64, 3, 6, 0.11f, {1.2f, 1.8f}, 57, 10.5f, 4, 0.7f, 0.85f}},
    {"FusionBoss", "FUSION CORE WARDEN", "Stamps/ulmec_fusion_boss",                3.75f, 1,     {4, 2, 19, 4},     Heavy,
        {85, 135, 6, 1, 1.5f, 110},   {20, 6, 8, 90, 5, 0.75f},
        {1.08f, 72, 3, 6, 0.12f, {1.1f, 1.6f}, 58, 11, 4.2f, 0.75f, 0.75f}},
    {"HiveMother", "ULMEC HIVE-MOTHER", "Stamps/ulmec_hive_mother",                 3.65f, 1,     {4, 2, 19, 4},     Heavy,
        {72, 120, 6, 1, 1.5f, 95},    {18, 5, 7.5f, 86, 5, 0.8f},
        {1.05f, 64, 3, 6, 0.13f, {1.1f, 1.7f}, 56, 10.5f, 4.8f, 0.75f, 0.75f}},
    {"EyeCluster", "ULMEC EYE CLUSTER", "",                                         0.75f, 1,     {2, 2, 10, 2},     Open,
        {64, 115, 6, 1, 1.5f, 100},   {16, 9.8f, 16, 150, 5, 1.35f},
        {1, 62, 2, 5, 0.09f, {0.85f, 1.3f}, 58, 9.5f, 3.2f, 0.85f, 0.45f}},
    {"Juggernaut", "ULMEC JUGGERNAUT", "Stamps/ulmec_fusion_boss",                  2.85f, 0.76f, {4, 2, 19, 4},     Heavy,
        {95, 150, 30, 2.2f, 0.6f, 120}, {22, 6, 6.5f, 70, 4, 0.6f},
        {1.1f, 75, 4, 5, 0.16f, {1.3f, 1.9f}, 56, 9.5f, 2.2f, 0.8f, 0.9f}},
};
// clang-format on

} // namespace

const UlmecKind& UlmecKind::Of(UlmecTier tier)
{
    const auto i = static_cast<size_t>(tier);
    return Kinds[i < std::size(Kinds) ? i : static_cast<size_t>(UlmecTier::Sentinel)];
}

void UlmecKind::Tune(VoxelDroneAI& ai) const
{
    ai.bodyRadius = radius;
    ai.nearMissRadius = 10.5f;

    ai.detectRange = senses.detect;
    ai.loseRange = senses.lose;
    ai.searchSeconds = senses.search;
    ai.hearingScale = senses.hearing;
    ai.alarmRaiseDelay = senses.alarmDelay;
    ai.helpRadius = senses.help;

    ai.preferredDistance = flight.distance;
    ai.maxSpeed = flight.speed;
    ai.acceleration = flight.acceleration;
    ai.turnRate = flight.turn;
    ai.patrolRadius = flight.patrol;
    ai.strafeScale = flight.strafe;

    ai.laserFerocity = guns.ferocity;
    ai.fireRange = guns.range;
    ai.volleyBarrels = guns.barrels;
    ai.burstCount = guns.burst;
    ai.burstInterval = guns.interval;
    ai.burstCooldown = guns.cooldown;
    ai.boltSpeed = guns.speed;
    ai.damage = guns.damage;
    ai.spread = guns.spread;
    ai.lead = guns.lead;
    ai.firstShotDelay = guns.firstShot;
}

} // namespace Korvane::Gameplay
