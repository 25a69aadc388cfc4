#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"
#include "game/fx/BlastBoard.h"

#include <vector>

namespace Engine {
class PointLight;
}

namespace Korvane::FX {

/// A short, large explosion, sized by its diameter: what a breaking vault throws out.
class VaultBlast : public Component {
public:
    static VaultBlast& Play(Vec3 at, float diameter, SceneObject& parent, bool sparks);

    void Step(float time);

protected:
    void Update() override;

private:
    void Compose(float diameter);

    std::vector<BlastBoard> boards;
    Ref<PointLight> lamp;
    float peak = 0, age = 0;
};

} // namespace Korvane::FX
