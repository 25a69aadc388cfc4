#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Monuments {

/// A part of the city that hangs on a narrow neck. Once most of the neck is shot away it sags, tears off and falls as one body,
/// with all that stands on it.
class DetachablePlatform : public Component {
public:
    static constexpr float SeverFraction = 0.25f; ///< of the neck that still holds it
    static constexpr float SagSeconds = 0.75f;

    /// `outward`: from the city toward the platform.
    void Init(Voxels::VoxelWorld& neck, SceneObject& platform, Vec3 hinge, Vec3 outward);
    void Sever();

    bool IsSevered() const { return severed; }
    bool IsFalling() const { return falling; }

protected:
    void Started() override;
    void Update() override;

private:
    bool HoldsNoMore() const;
    void PurgeNodes();
    void Sag(float seconds);
    void ReleaseFall();
    void Leave();

    Ref<Voxels::VoxelWorld> neck;
    Ref<SceneObject> platform;
    Vec3 hinge{0}, outward{Right}, axis{Forward};
    int initialNeckSolid = 1;
    bool severed = false, falling = false;
    float sagging = 0;
};

} // namespace Korvane::Monuments
