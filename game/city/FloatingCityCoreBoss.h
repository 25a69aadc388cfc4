#pragma once
#include "game/enemies/UlmecBoss.h"

namespace Korvane::Monuments {

/// The warden of the floating city. It circles its vault in the citadel until it is badly hurt; then it hunts.
class FloatingCityCoreBoss : public Gameplay::UlmecBoss {
public:
    FloatingCityCoreBoss();

    /// Makes a fusion warden the city's: it has one bar and one set of escorts, and its end is remembered as the city's own.
    static void Replace(Voxels::VoxelWorld& warden, Vec3 vaultCenter, float orbitRadius);

protected:
    void Started() override;
    void Update() override;
    void CoreDestroyed(Vec3 corePos) override;

private:
    Vec3 vaultCenter{0};
    float orbitRadius = 0;
    int initialSolid = 1;
    bool released = false;
};

} // namespace Korvane::Monuments
