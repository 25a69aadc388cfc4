#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// Facilities are played on backup power. Set once before a level is built, and read by all lights in it.
namespace Korvane::Facility::FacilityEmergency {

extern bool Enabled; ///< the mode may be used at all

// The lights of emergency lamps: all have one colour, and share a unit of strength and of reach.
inline constexpr Color LampColor{1, 0.16f, 0.06f, 1};
inline constexpr float LampPower = 2.4f, LampReach = 1.3f;

void Begin(bool facility, bool fusionRoom, int sector);
void ResetStatics();

bool Active(); ///< a facility on backup power
bool Dark();   ///< a facility or a fusion level

float BounceScale();    ///< factor of the light that walls throw back
float BeaconPower();    ///< factor of a trail beacon's intensity
float BeaconReach();    ///< factor of its range
float BranchPower();    ///< factor of a lamp's in the tunnels around a fusion vault
float BoltLightBoost(); ///< factor of a plasma bolt's light

} // namespace Korvane::Facility::FacilityEmergency
