#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <memory>

namespace Engine {
class Material;
class Mesh;
class MeshRenderer;
class PointLight;
} // namespace Engine

namespace Korvane::FX {

/// A pop of light in the middle of a blast: a glowing board that faces the eye, and the glow it throws around.
class FlashPopFx : public Component {
public:
    /// The board that all blasts are painted on: edge 1, seen from its −z side.
    static const std::shared_ptr<Mesh>& Quad();

    void Init(Color tint, float s);

protected:
    void LateUpdate() override;

private:
    static constexpr float PopIn = 0.04f, PopOut = 0.26f, GlowTime = 0.9f; ///< seconds

    std::shared_ptr<Material> material;
    Ref<MeshRenderer> board;
    Ref<PointLight> glow;
    float age = 0, scale = 1, lightPeak = 0;
};

} // namespace Korvane::FX
