#pragma once
#include "engine/core/Component.h"
#include "engine/core/Scenes.h"
#include "game/common/Korvane.h"

namespace Korvane::Building {

/// The air of a level that has one of its own: its light and sky, the haze into which distance fades, the wear of what stands in
/// it. Stands on the level's root; what was there before returns when it ends.
class LevelAir : public Component {
protected:
    struct Haze {
        Color color, towardSun;
        float density, falloff, base, sunPower; ///< thickest at `base`; the higher the power, the narrower the sun's glow
    };

    /// Light from above, the side and below. Without a shader there is no sky.
    void SetLight(Color above, Color beside, Color below, const char* skyShader = nullptr);
    void SetHaze(const Haze& haze, Vec3 toSun);
    void SetWear(float amount, float grain);

    void Disabled() override;

private:
    Surroundings before;
    bool stands = false;
};

} // namespace Korvane::Building
