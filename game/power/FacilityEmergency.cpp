#include "game/power/FacilityEmergency.h"

#include "engine/core/Hooks.h"
#include "engine/core/Scenes.h"
#include "engine/render/ShaderValues.h"
#include "game/common/Korvane.h"

namespace Korvane::Facility::FacilityEmergency {
namespace {

struct Mode {
    bool active = false, dark = false;
    float bounceScale = 1;
} mode;

constexpr float DeeperShade = 0.8f; // ambient light of the later sectors
constexpr Color AmbientSky{0.14f, 0.155f, 0.21f, 1}, AmbientEquator{0.11f, 0.12f, 0.17f, 1},
    AmbientGround{0.08f, 0.09f, 0.125f, 1};

} // namespace

bool Enabled = true;

void Begin(bool facility, bool fusionRoom, int sector)
{
    mode = {.active = facility && Enabled, .dark = (facility || fusionRoom) && Enabled};
    const float shade = mode.active && sector > 1 ? DeeperShade : 1;
    mode.bounceScale = fusionRoom && Enabled ? 1 : shade;
    ShaderGlobals().Set("_KvnAlertDim", mode.active ? 0.65f : 0.0f);
    Surroundings& around = Scenes::Around();
    if (mode.dark)
        around.reflections = 0;
    if (mode.active) {
        around.sky = AmbientSky * shade;
        around.horizon = AmbientEquator * shade;
        around.ground = AmbientGround * shade;
    }
}

void ResetStatics()
{
    Enabled = true;
    mode = {};
}
static const Hooks::Anew atLoad(ResetStatics);

bool Active() { return mode.active; }
bool Dark() { return mode.dark; }
float BounceScale() { return mode.bounceScale; }
float BeaconPower() { return mode.dark ? 2.5f : 1; }
float BeaconReach() { return mode.dark ? 1.5f : 1; }
float BranchPower() { return mode.dark ? 1.8f : 1; }
float BoltLightBoost() { return mode.dark ? 1.7f : 1; }

} // namespace Korvane::Facility::FacilityEmergency
