#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class LineRenderer;
}

namespace Korvane::Gameplay {

/// The path on which the warden circled, seen for a moment as it breaks.
class OrbitBreakRing : public Component {
public:
    static constexpr float Duration = 1.15f;

    static void Spawn(Vec3 center, float radius);

protected:
    void Update() override;

private:
    Ref<LineRenderer> line;
    float t = 0;
};

} // namespace Korvane::Gameplay
