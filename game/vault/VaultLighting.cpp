#include "engine/core/SceneObject.h"
#include "game/fx/GodRayVolume.h"
#include "game/fx/VolumetricKeyLight.h"
#include "game/vault/VaultKit.h"
#include "game/vault/VaultStages.h"

// What lights the halls: one strong lamp above the ceiling, whose cone shows in the air, shafts of daylight beside it, and weak
// lamps where neither reaches.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

namespace {

using FX::GodRayVolume;

/// Lets the lamp's cone show. Through 170 m of the usual haze one would see nothing else.
SpotLight& InThinAir(SpotLight& key, float density)
{
    FX::VolumetricKeyLight::Attach(&key)->density = density;
    return key;
}

void AddFills(SceneObject& root, Report& R, const char* name, float radius, float height, Color color, float intensity,
              float range)
{
    for (int i = 0; i < 4; ++i)
        AddLight(root, R, name, radius * Dir(45 + 90 * static_cast<float>(i)) + Vec3{0, height, 0}, color, Fill(intensity, 0.25f),
                 range);
}

} // namespace

SpotLight& LightFusionHall(SceneObject& root, Report& R)
{
    constexpr Vec3 ThroughTheBore{-0.2923717f, -0.9563048f, 0};
    SpotLight& key = AddSpot(root, R, "Collector Key", {15, 214, 0}, ThroughTheBore, Gold, 80000, 290, 76, true, false);
    AddFills(root, R, "Vault Fill", 40, 200, Gold, 250, 45);
    R.godRays.push_back(GodRayVolume::Create(
        root, {0, CeilingY, 0}, {28, 28},
        {.direction = ThroughTheBore, .length = 195, .spread = 0.24f, .color = Gold, .intensity = 0.24f, .streaks = 1.8f}));
    for (const Vec2 vent : Vents) {
        R.ventSpots.push_back(
            AddSpot(root, R, "Vent Shaft", {vent.x, 184.5f, vent.y}, ThroughTheBore, Gold, 26000, 250, 32, true, false));
        R.godRays.push_back(GodRayVolume::Create(
            root, {vent.x, 164.7f, vent.y}, {7.5f, 7.5f},
            {.direction = ThroughTheBore, .length = 172, .spread = 0.3f, .color = Gold, .intensity = 0.22f, .streaks = 2.2f}));
    }
    return InThinAir(key, 0.001f);
}

SpotLight& LightTurbineBasilica(SceneObject& root, Report& R)
{
    constexpr Vec3 AlongTheNave{-0.20592694f, -0.96881002f, 0.13784453f};
    SpotLight& key = AddSpot(root, R, "Collector Key", {12, 214, 6}, AlongTheNave, CeladonCore, 58000, 300, 82, true, false);
    AddFills(root, R, "Vault Fill", 34, 200, CeladonRay, 260, 48);
    for (int i = 0; i < 4; ++i) { // along the fissure
        const float x = i % 2 ? 0.7f : -0.7f, z = -36 + 16 * static_cast<float>(i), width = i % 2 ? 16.4f : 15;
        R.ventSpots.push_back(
            AddSpot(root, R, "Fissure Skylight", {x, 171, z}, AlongTheNave, CeladonCore, 15000, 240, 34, false, false));
        R.godRays.push_back(GodRayVolume::Create(root, {x, CeilingY, z}, {width, 12},
                                                 {.direction = AlongTheNave,
                                                  .length = 185,
                                                  .spread = 0.25f,
                                                  .color = CeladonRay,
                                                  .intensity = 0.23f,
                                                  .streaks = 2.2f}));
    }
    AddLight(root, R, "Turbine Rose-Window Fill", {0, 84, 18}, CeladonCore, Fill(55, 0.5f), 60);
    return InThinAir(key, 0.001f);
}

SpotLight& LightSphereRotunda(SceneObject& root, Report& R)
{
    constexpr Vec3 AcrossTheHall{0.3675868f, -0.88554996f, 0.28404433f};
    SpotLight& key =
        AddSpot(root, R, "Collector Key", {-42, 152, -34}, AcrossTheHall, IceDaylightCore, 30000, 320, 88, true, false);
    AddFills(root, R, "Rotunda Vault Fill", 44, 124, IceDaylightRay, 480, 115);
    AddLight(root, R, "Sphere Front Rim Fill", {-28, 72, -40}, IceDaylightCore, Fill(95, 0.5f), 85);
    AddLight(root, R, "Sphere Right Fill", {36, 64, -26}, IceDaylightRay, Fill(75, 0.5f), 80);
    AddLight(root, R, "Drop-Shaft Guide", {0, 168, -36}, IceDaylightCore, 45, 55);
    for (int i = 0; i < 6; ++i) { // from windows high up, past the middle
        const Vec3 out = Dir(30 + 60 * static_cast<float>(i)), along{-out.z, 0, out.x};
        const Vec3 pos = 65.0f * out + (i % 2 ? -1.4f : 1.4f) * along + Vec3{0, 147, 0};
        const Vec3 dir = Normalised(-0.4f * out - 0.9f * Up);
        R.ventSpots.push_back(AddSpot(root, R, "Clerestory Beam", pos, dir, IceDaylightCore, 18000, 240, 42, false, false));
        R.godRays.push_back(GodRayVolume::Create(
            root, pos, {14, 8.5f},
            {.direction = dir, .length = 134, .spread = 0.22f, .color = IceDaylightRay, .intensity = 0.21f, .streaks = 2.2f}));
    }
    FX::VolumetricKeyLight& cone = *FX::VolumetricKeyLight::Attach(&InThinAir(key, 0.0003f));
    cone.steps = 28; // so little of it shows that half as many look the same
    return key;
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
