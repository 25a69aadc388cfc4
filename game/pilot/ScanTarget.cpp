#include "game/pilot/ScanTarget.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

ScanTarget& ScanTarget::Create(SceneObject& parent, Vec3 position, ScanKind kind, const std::string& label)
{
    SceneObject& marker = SceneObject::Create("Scan Target: " + label, parent);
    marker.Pose().SetPosition(position);
    return Attach(marker, kind, label, Zero);
}

ScanTarget& ScanTarget::Attach(SceneObject& host, ScanKind kind, const std::string& label, Vec3 localOffset)
{
    auto& marker = host.Add<ScanTarget>();
    marker.kind = kind;
    marker.label = label;
    marker.offset = localOffset;
    return marker;
}

Vec3 ScanTarget::Position() const { return Pose().PointToWorld(offset); }

void ScanTarget::KeepVisible() { RevealedAt = steadyAt = Time::Now(); }

float ScanTarget::MarkerAlpha(float reveal) const
{
    constexpr float FadeOut = 0.8f, FadeIn = 0.12f, AtOnce = 0.3f;
    const float shown = Time::Now() - RevealedAt;
    if (shown < 0 || shown > reveal)
        return 0;
    const float out = Clamp01((reveal - shown) / FadeOut);
    return RevealedAt == steadyAt ? out : out * Clamp01(shown / FadeIn + AtOnce);
}

void ScanTarget::WatchBarrier(Voxels::VoxelWorld& world, float radius, float breachedFraction)
{
    barrier = world;
    barrierCells.clear();
    if (!world.IsInitialized())
        return;
    const Int3 centre = world.WorldToVoxel(Position());
    const int reach = Ceil(radius / world.VoxelSize());
    for (int z = -reach; z <= reach; ++z)
        for (int y = -reach; y <= reach; ++y)
            for (int x = -reach; x <= reach; ++x)
                if (const Int3 cell = centre + Int3{x, y, z};
                    x * x + y * y + z * z <= reach * reach && world.Get(cell) != Voxels::VoxelType::Air)
                    barrierCells.push_back(cell);
    breachAt = std::max(1, Ceil(static_cast<float>(barrierCells.size()) * breachedFraction));
}

Vec3 ScanTarget::Standing() const
{
    const Vec3 middle = Position();
    Vec3 nearest = middle;
    if (!barrier || !barrier->IsInitialized())
        return nearest;
    float within = INFINITY;
    for (const Int3 cell : barrierCells)
        if (barrier->Get(cell) != Voxels::VoxelType::Air)
            if (const Vec3 at = barrier->VoxelCenterWorld(cell); glm::distance(at, middle) < within) {
                nearest = at;
                within = glm::distance(at, middle);
            }
    return nearest;
}

void ScanTarget::Update()
{
    if (barrierCells.empty() || Time::Now() < nextBarrierCheck || !barrier || !barrier->IsInitialized())
        return;
    nextBarrierCheck = Time::Now() + 0.5f;
    const auto gone = std::count_if(barrierCells.begin(), barrierCells.end(),
                                    [&](Int3 cell) { return barrier->Get(cell) == Voxels::VoxelType::Air; });
    if (gone >= breachAt)
        SetEnabled(false);
}

} // namespace Korvane::Gameplay
