#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::FX {

/// Where a big blast leaves the surfaces around it white-hot. The surface shader glows inside each spot by its level,
/// which holds for a while and then fades.
class WhiteHot : public Component {
public:
    static constexpr int Max = 8;
    static constexpr float Seconds = 4.5f;

    static void Add(Vec3 centre, float radius); ///< with all slots taken, in place of the oldest
    static void Clear();
    static int Count();
    static float LevelAt(float elapsed);
    static void ResetStatics();

protected:
    void Update() override;
    void Destroyed() override;
};

} // namespace Korvane::FX
