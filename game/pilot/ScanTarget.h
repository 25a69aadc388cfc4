#pragma once
#include "engine/core/Listed.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

enum class ScanKind { WeakWall, Vault, Enemy, Objective, Exit };

/// Marks a point of interest with a kind and a label. The scanner reveals it, the cockpit draws it.
class ScanTarget : public Listed<ScanTarget> {
public:
    ScanKind kind = ScanKind::WeakWall;
    std::string label;
    Vec3 offset{0};
    float RevealedAt = -100;

    /// A marker on an object of its own.
    static ScanTarget& Create(SceneObject& parent, Vec3 position, ScanKind kind, const std::string& label);
    static ScanTarget& Attach(SceneObject& host, ScanKind kind, const std::string& label, Vec3 localOffset);

    Vec3 Position() const;
    /// Shown without a fade, for as long as it is called every frame.
    void KeepVisible();
    /// How clearly it shows (0..1) when a reveal lasts that long.
    float MarkerAlpha(float reveal) const;
    /// Remembers the wall's solid cells round the marker, which goes out once that share of them is destroyed.
    void WatchBarrier(Voxels::VoxelWorld& world, float radius, float breachedFraction);
    /// Where the barrier still stands, as near to its middle as can be: a shot at the middle itself soon flies through a hole.
    Vec3 Standing() const;

protected:
    void Update() override;

private:
    Ref<Voxels::VoxelWorld> barrier;
    std::vector<Int3> barrierCells;
    int breachAt = 0;
    float nextBarrierCheck = 0, steadyAt = -100;
};

} // namespace Korvane::Gameplay
