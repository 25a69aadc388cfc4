#include "game/city/FloatingCityAtmosphere.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/Material.h"
#include "engine/render/ShaderValues.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/FragmentKillZone.h"

namespace Korvane::Monuments {

using Voxels::FragmentKillZone;

void FloatingCityAtmosphere::Apply()
{
    constexpr Vec3 SunOfNone{0.32049716f, 0.52080786f, 0.7912274f};
    constexpr float Density = 0.014f, Falloff = 0.028f, ThickestAt = -108, SunPower = 6;
    ShaderValues& shaders = ShaderGlobals();
    shaders.Set("_KvnHazeColor", Vec4{0.112f, 0.03f, 0.012f, 1});
    shaders.Set("_KvnHazeSun", Vec4{0.165f, 0.055f, 0.018f, 1});
    shaders.Set("_KvnHazeParams", Vec4{Density, Falloff, ThickestAt, SunPower});
    shaders.Set("_KvnSunDir", Vec4(keySun ? -keySun->Pose().Forward() : SunOfNone, 0));
    shaders.Set("_KvnWeather", Vec4{0.35f, 1.4f, 0, 0});

    Surroundings& around = Scenes::Around();
    if (!sky)
        sky = Material::Create("Korvane/FloatingCitySky", "Floating City Sky (runtime)");
    if (!std::exchange(applied, true)) {
        before = around;
        killYBefore = std::exchange(FragmentKillZone::ActiveKillY, DebrisKillY);
    }
    around.skyMaterial = sky;
    around.fog = false; // the haze stands in for it
    around.sky = {0.026f, 0.034f, 0.052f, 1};
    around.horizon = {0.02f, 0.019f, 0.022f, 1};
    around.ground = {0.028f, 0.015f, 0.009f, 1};
    if (Camera* camera = Camera::Main())
        camera->clear = Camera::Clear::Sky;
}

/// Once: a level that is built again stands, with an atmosphere of its own, before the old one is destroyed.
void FloatingCityAtmosphere::Restore()
{
    if (!std::exchange(applied, false) || Scenes::Around().skyMaterial != sky)
        return;
    ShaderGlobals().Set("_KvnHazeParams", Vec4{0});
    ShaderGlobals().Set("_KvnWeather", Vec4{0});
    Scenes::Around() = before;
    FragmentKillZone::ActiveKillY = killYBefore;
}

void FloatingCityAtmosphere::Update()
{
    constexpr float ClimbsBack = 8; // metres above the line before it warns again
    const Camera* camera = Camera::Main();
    if (!camera || portalTriggered)
        return;
    const float y = camera->Pose().Position().y;
    if (y < WarningY && !warnedLow) {
        warnedLow = true;
        if (auto* run = Gameplay::CampaignRunState::Instance())
            run->Notify("ALTITUDE LOW · DESCENDING THROUGH CLOUD DECK TOWARD HUB", {1, 0.65f, 0.2f, 1});
    } else if (y >= WarningY + ClimbsBack) {
        warnedLow = false;
    }
    if (y >= PortalY)
        return;
    portalTriggered = true;
    auto& run = Gameplay::CampaignRunState::Ensure();
    run.pendingSpawnId = "from_floating_city";
    run.Notify("DESCENDED SPACE ELEVATOR · SURFACE HUB", {0.3f, 0.9f, 0.5f, 1});
    Gameplay::CampaignRunState::EnterHub();
}

} // namespace Korvane::Monuments
