#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class Light;
class MeshRenderer;
} // namespace Engine

namespace Korvane::Sandbox {

/// One of a row of small glowing cubes that mark the way. Their pulses run toward the objective, and back toward the
/// exit once the escape has begun.
class TrailBeacon : public Component {
public:
    static constexpr Color Amber{1, 0.42f, 0.06f, 1};
    static bool Reverse;

    int index = 0;
    float baseIntensity = 6, lightIntensity = 1.6f; ///< at the crest of the pulse
    Color tintColor = Amber;

    static TrailBeacon& Create(SceneObject& parent, Vec3 position, int index, bool exit, Color tint = Amber, float scale = 1);
    static void ResetStatics();

protected:
    void Started() override;
    void Update() override;

private:
    Ref<MeshRenderer> cube;
    Ref<Light> glow;
};

} // namespace Korvane::Sandbox
