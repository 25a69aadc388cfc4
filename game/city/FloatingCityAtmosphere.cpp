#include "game/city/FloatingCityAtmosphere.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/FragmentKillZone.h"

namespace Korvane::Monuments {

void FloatingCityAtmosphere::Apply()
{
    constexpr Vec3 SunOfNone{0.32049716f, 0.52080786f, 0.7912274f};
    SetLight({0.026f, 0.034f, 0.052f, 1}, {0.02f, 0.019f, 0.022f, 1}, {0.028f, 0.015f, 0.009f, 1}, "Korvane/FloatingCitySky");
    SetHaze({.color = {0.112f, 0.03f, 0.012f, 1},
             .towardSun = {0.165f, 0.055f, 0.018f, 1},
             .density = 0.014f,
             .falloff = 0.028f,
             .base = -108,
             .sunPower = 6},
            keySun ? -keySun->Pose().Forward() : SunOfNone);
    SetWear(0.35f, 1.4f);
    Voxels::FragmentKillZone::ActiveKillY = DebrisKillY;
    if (Camera* camera = Camera::Main())
        camera->clear = Camera::Clear::Sky;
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
