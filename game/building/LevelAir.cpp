#include "game/building/LevelAir.h"

#include "engine/render/Material.h"
#include "engine/render/ShaderValues.h"

namespace Korvane::Building {

void LevelAir::SetLight(Color above, Color beside, Color below, const char* skyShader)
{
    Surroundings& around = Scenes::Around();
    if (!std::exchange(stands, true))
        before = around;
    around.skyMaterial = skyShader ? Material::Create(skyShader, "Sky (runtime)") : nullptr;
    around.fog = false; // where there is haze, it stands in for it
    around.sky = above;
    around.horizon = beside;
    around.ground = below;
}

void LevelAir::SetHaze(const Haze& haze, Vec3 toSun)
{
    ShaderValues& shaders = ShaderGlobals();
    shaders.Set("_KvnHazeColor", haze.color);
    shaders.Set("_KvnHazeSun", haze.towardSun);
    shaders.Set("_KvnHazeParams", Vec4{haze.density, haze.falloff, haze.base, haze.sunPower});
    shaders.Set("_KvnSunDir", Vec4(toSun, 0));
}

void LevelAir::SetWear(float amount, float grain) { ShaderGlobals().Set("_KvnWeather", Vec4{amount, grain, 0, 0}); }

/// Once: a level that is built again stands, with an air of its own, before the old one is destroyed.
void LevelAir::Disabled()
{
    if (!std::exchange(stands, false))
        return;
    ShaderGlobals().Set("_KvnHazeParams", Vec4{0});
    ShaderGlobals().Set("_KvnWeather", Vec4{0});
    Scenes::Around() = before;
}

} // namespace Korvane::Building
