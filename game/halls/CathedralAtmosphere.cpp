#include "game/halls/CathedralAtmosphere.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/ParticleSystem.h"
#include "game/common/Eye.h"
#include "game/fx/GodRayVolume.h"
#include "game/power/FacilityEmergency.h"
#include "game/reactor/ReactorCore.h"

namespace Korvane::Facility {

namespace {

constexpr float Embers = 0.22f; ///< level of the shafts without a core

}

void CathedralAtmosphere::Init(const Bounds& hall, Gameplay::ReactorCore* core, Air itsAir)
{
    bounds = hall;
    air = std::move(itsAir);
    if (core)
        core->Destroyed.Add(*this, [this](Gameplay::ReactorCore&) { CoreDestroyed(); });
}

float CathedralAtmosphere::Want(Vec3 eye) const
{
    constexpr float Approach = 45; // metres ahead of it, on backup power
    if (bounds.Contains(eye))
        return 1;
    return FacilityEmergency::Active() ? Clamp01(1 - std::sqrt(bounds.SquaredDistance(eye)) / Approach) : 0;
}

void CathedralAtmosphere::Enabled()
{
    const Surroundings& around = Scenes::Around();
    base = {around.sky, around.horizon, around.ground};
    darkness = 0;
}

void CathedralAtmosphere::Disabled()
{
    if (!IsCoreGone())
        Apply(base);
}

void CathedralAtmosphere::Apply(const Ambient& ambient)
{
    Surroundings& around = Scenes::Around();
    around.sky = ambient.sky;
    around.horizon = ambient.horizon;
    around.ground = ambient.ground;
}

void CathedralAtmosphere::Darken(float share) const
{
    Apply({base.sky * glm::mix(1.0f, 0.22f, share), base.horizon * glm::mix(1.0f, 0.16f, share),
           base.ground * glm::mix(1.0f, 0.12f, share)});
}

void CathedralAtmosphere::Update()
{
    constexpr float DarkensBy = 1.4f, FadesBy = 0.6f; // each second
    if (const Camera* eye = IsCoreGone() ? nullptr : Eye::Now())
        if (const float wanted = Want(eye->Pose().Position()); wanted != darkness) {
            darkness = MoveToward(darkness, wanted, DarkensBy * Time::Delta());
            Darken(darkness);
        }
    if (level == target)
        return;
    level = MoveToward(level, target, FadesBy * Time::Delta());
    const float faded = Clamp01((1 - level) / (1 - Embers));
    for (const Ref<FX::GodRayVolume>& shaft : air.shafts)
        if (shaft)
            shaft->SetLevel(level, {1, 1 - 0.7f * faded, 1 - 0.78f * faded, 1});
}

void CathedralAtmosphere::CoreDestroyed()
{
    target = Embers;
    Apply(base); // from now on the alarm changes the light, and keeps what it finds for afterwards
    for (const Ref<ParticleSystem>& dust : air.dust)
        if (dust)
            dust->rate *= 0.3f;
}

} // namespace Korvane::Facility
