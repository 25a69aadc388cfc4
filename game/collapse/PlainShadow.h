#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// The shadow of something large that falls. Wherever that gets, all lamps above have their shadows drawn anew: hence a shape of
/// few faces throws it, which follows in steps.
class PlainShadow : public Component {
public:
    /// The body's own picture throws none any more.
    static void Attach(Voxels::VoxelWorld& body);

private:
    void LateUpdate() override;

    Vec3 shown{0};
};

} // namespace Korvane::Gameplay
