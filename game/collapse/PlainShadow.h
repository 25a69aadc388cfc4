#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// The shadow of something large that falls. All lamps above must redraw their shadow maps as it moves, so a simple shape with
/// few faces throws the shadow, and follows in steps.
class PlainShadow : public Component {
public:
    /// The body's own picture throws none any more.
    static void Attach(Voxels::VoxelWorld& body);

private:
    void LateUpdate() override;

    Vec3 shown{0};
};

} // namespace Korvane::Gameplay
