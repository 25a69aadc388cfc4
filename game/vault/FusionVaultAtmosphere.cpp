#include "game/vault/FusionVaultAtmosphere.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/common/Eye.h"
#include "game/finale/FusionCollapse.h"
#include "game/fx/GodRayVolume.h"
#include "game/fx/VolumetricKeyLight.h"
#include "game/power/FacilityEmergency.h"
#include "game/reactor/ReactorCore.h"

namespace Korvane::Monuments {

void FusionVaultAtmosphere::Init(Gameplay::ReactorCore* core, Light* keyLight, std::vector<Ref<Light>> ventSpots,
                                 std::vector<Ref<FX::GodRayVolume>> shafts)
{
    key = keyLight;
    vents = std::move(ventSpots);
    rays = std::move(shafts);
    if (core)
        core->Destroyed.Add(*this, [this](Gameplay::ReactorCore&) { coreIsGone = true; });
}

void FusionVaultAtmosphere::Apply()
{
    constexpr float Weathering = 0.45f, Grain = 2.6f, BrightestInTheDark = 0.2f;
    const auto& [above, beside, below] = ambient;
    const float brightest = std::max({above.r, above.g, above.b, 0.001f});
    const float share = Facility::FacilityEmergency::Dark() ? std::min(1.0f, BrightestInTheDark / brightest) : 1;
    SetLight(above * share, beside * share, below * share);
    SetWear(Weathering, Grain);
}

void FusionVaultAtmosphere::Disabled()
{
    LevelAir::Disabled();
    for (const Ref<FX::GodRayVolume>& ray : rays)
        if (ray)
            ray->SetCollapseFade(1);
}

void FusionVaultAtmosphere::Update()
{
    if (coreIsGone && darkness < 1)
        Darken();
    HideFarRays();
}

void FusionVaultAtmosphere::Darken()
{
    constexpr float Seconds = 2;
    darkness = MoveToward(darkness, 1, Time::Delta() / Seconds);
    const Color tint{1, 1 - 0.75f * darkness, 1 - 0.82f * darkness, 1};
    for (const Ref<FX::GodRayVolume>& ray : rays)
        if (ray)
            ray->SetLevel(1 - 0.75f * darkness, tint);
    if (auto* cone = key ? key->Object().Get<FX::VolumetricKeyLight>() : nullptr)
        cone->SetTint(tint);

    const float left = 1 - 0.7f * darkness;
    if (key)
        key->Dim("core", left);
    for (const Ref<Light>& vent : vents)
        if (vent)
            vent->Dim("core", left);
}

/// Each ray that is seen costs a layer over the whole picture, and the fall of the spire needs the time.
void FusionVaultAtmosphere::HideFarRays()
{
    constexpr float WholeUpTo = 45, FadesOver = 35, ThinsBy = 1.25f; // metres; a second
    const float wanted = Gameplay::FusionCollapse::Current ? 1 : 0;
    if (thinning == 0 && wanted == 0)
        return;
    thinning = MoveToward(thinning, wanted, ThinsBy * Time::Delta());
    const Camera* eye = Eye::Now();
    for (const Ref<FX::GodRayVolume>& ray : rays)
        if (ray && eye)
            ray->SetCollapseFade(1 - thinning * Smooth((ray->ClosestDistanceTo(eye->Pose().Position()) - WholeUpTo) / FadesOver));
}

} // namespace Korvane::Monuments
