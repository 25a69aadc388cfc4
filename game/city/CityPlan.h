#pragma once
#include "game/city/ArmCorridorFill.h"

/// Where the city reaches out. The builder follows it, and so does the program that draws the blueprint of all that carries it.
namespace Korvane::Monuments::CityPlan {

using Obstacle = ArmCorridorFill::Obstacle;

/// A long arm. The corridor in it leads to a forest under glass.
struct MainArm {
    static constexpr float HallStart = 34; ///< along the arm, where the citadel ends

    const char* tag;
    int zone; ///< of its boxes in the blueprint
    Vec3 dir;
    float yRoof, domeR, domeT, domeOriginY; ///< `domeT`: along the arm
    Obstacle obstacle;
    float platformSide, neckT; ///< where a platform hangs, to the left or right, and how far out

    constexpr float DomeNear() const { return domeT - 0.28f * domeR; } ///< the corridor ends there
    Vec3 DomeOrigin() const { return dir * domeT + Up * domeOriginY; }
};
inline constexpr MainArm MainArms[]{
    {"A1", 3, Right, 4.25f, 40, 159.5f, 10.5f, Obstacle::None, -1, 62},
    {"A2", 4, Forward, -4.65f, 36, 131.5f, -0.5f, Obstacle::Grate, 1, 86},
    {"A3", 5, Left, 8.2f, 40, 180, 5.5f, Obstacle::None, -1, 64},
    {"A4", 6, Back, -11.25f, 35, 121, -14, Obstacle::BlastDoor, 1, 56},
};

/// A short arm that only carries a dome.
struct ExtraDome {
    const char* tag;
    int zone;
    Vec3 dir, origin;
    float radius;
};
inline constexpr ExtraDome ExtraDomes[]{
    {"A5", 7, Right, {76.5f, 49.5f, 0}, 21.5f},
    {"A6", 8, Left, {-62, 66, 0}, 20},
    {"U7", 9, Forward, {0, 58, 56}, 16},
    {"U8", 10, Back, {0, 79.5f, -68}, 17},
    {"U9", 11, Back, {0, -48.5f, -59.5f}, 13},
    {"U10", 12, Forward, {0, -48.5f, 61.5f}, 14.5f},
    {"U11", 13, Right, {59.75f, -43.5f, 0}, 12.1f},
    {"U12", 14, Left, {-62, -46, 0}, 13},
};

/// The platform of the second arm, which the blueprint draws, and the zone of its boxes.
inline constexpr Vec3 Wing{19.5f, -7.8f, 86.25f};
inline constexpr int WingZone = 15;

} // namespace Korvane::Monuments::CityPlan
