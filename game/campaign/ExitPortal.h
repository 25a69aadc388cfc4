#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Colors.h"

#include <vector>

namespace Engine {
class Light;
class MeshRenderer;
} // namespace Engine

namespace Korvane::Gameplay {

/// The green ring that ends an escape. It glows dimly until the mission activates it.
class ExitPortal : public Component {
public:
    static constexpr Color Green = Colors::Safe;

    float radius = 1.5f;
    bool IsOpen = false;

    static ExitPortal& Create(SceneObject& parent, Vec3 position, Vec3 facing, float radius);

    void Activate() { IsOpen = true; }
    bool Contains(Vec3 worldPos) const;

protected:
    void Update() override;

private:
    void Apply(float emissive, float light);

    Ref<SceneObject> ring;
    Ref<Light> glow;
    std::vector<Ref<MeshRenderer>> segments;
};

} // namespace Korvane::Gameplay
