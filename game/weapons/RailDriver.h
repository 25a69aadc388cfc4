#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::FX {
class BeamVisual;
}

namespace Korvane::Weapons {

/// The heavy gun: one shot drills a straight line through whole walls at once, and its beam thins away.
class RailDriver : public Component {
public:
    static constexpr float Interval = 1.1f; ///< seconds between two shots
    static constexpr float FadeSeconds = 0.45f;
    static constexpr float GlowWidth = 0.5f, CoreWidth = 0.14f;

    static RailDriver& Create(SceneObject& parent);
    Vec3 Fire(Vec3 muzzle, Vec3 direction, Vec3 shooter); ///< answers with where the shot ends
    void Replay(Vec3 muzzle, Vec3 direction);             ///< of another pilot: spares enemies
    void Cancel();

protected:
    void Update() override;

private:
    void ShowBeam(Vec3 from, Vec3 to);

    Ref<FX::BeamVisual> beam;
    float firedAt = -10;
};

} // namespace Korvane::Weapons
