#pragma once
#include "engine/core/Listed.h"
#include "engine/core/Math.h"
#include "game/voxels/VoxelPalette.h"

#include <climits>
#include <vector>

namespace Engine {
class Light;
}
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Facility {

/// Ties a lamp to the glowing cells that seem to give its light: it dims as they are shot away, and dies with sparks when too
/// many are gone. On failing power it pulses, stutters and flickers. Stands on the object of its light.
class FacilityLight : public Listed<FacilityLight> {
public:
    static constexpr Vec3 DefaultHalfExtents{1.6f, 0.75f, 1.6f};

    static FacilityLight* BindToWorld(Light* lamp, Voxels::VoxelWorld* world, Vec3 worldAnchor, float radius);
    /// Its fixture must stand already.
    void Bind(Voxels::VoxelWorld& shell, Vec3 worldAnchor, Vec3 searchHalfExtents = DefaultHalfExtents);
    static bool IsEmissiveFixture(Voxels::VoxelType type);

    Vec3 Anchor() const { return anchor; } ///< its fixture; zero where it has none
    /// Flickers from that time on, after a blast or when the supply dips.
    void Glitch(float from, uint32_t seed, bool blast, bool surge);
    bool Glitching() const { return glitchAt >= 0; }
    void Pulse() { pulses = true; }
    /// Its power is gone, now or in a moment: it sputters and stays dark.
    void ShortOut(float delaySeconds);

protected:
    void Started() override;
    void Update() override;

private:
    void FindCells(Vec3 halfExtents);
    int Lost() const;
    void CheckDamage();
    void Flicker(float levelTime, float now);
    void Die(Vec3 sparkWay, int sparks);
    void GoDark(float since);
    void Sputter();

    Ref<Voxels::VoxelWorld> world;
    Ref<Light> lamp;
    Vec3 anchor{0};
    std::vector<Int3> cells;
    int killAt = INT_MAX; ///< so many lost cells are its end
    bool faulty = false, pulses = false, dying = false;
    float surge = 1, nextCheck = 0, deathTime = 0, blackoutAt = INFINITY;
    float glitchAt = -1;
    uint32_t glitchSeed = 0;
    bool glitchBlast = false, glitchSurge = false;
};

} // namespace Korvane::Facility
