#pragma once

/// Facilities are played on backup power. Set once before a level is built, read by all that gives light in it.
namespace Korvane::Facility::FacilityEmergency {

extern bool Enabled; ///< the mode may be used at all

void Begin(bool facility, bool fusionRoom, int sector);
void ResetStatics();

bool Active(); ///< a facility on backup power
bool Dark();   ///< a facility or a fusion level

float BounceScale();    ///< factor of the light that walls throw back
float BeaconPower();    ///< factor of a trail beacon's intensity
float BeaconReach();    ///< factor of its range
float BoltLightBoost(); ///< factor of a plasma bolt's light

} // namespace Korvane::Facility::FacilityEmergency
