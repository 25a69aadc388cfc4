#pragma once
#include "game/enemies/UlmecBoss.h"

namespace Korvane::Gameplay {

/// The warden of the fusion vault. It circles the spire until the reactor blows; then nothing holds it any more.
class FusionCoreBoss : public UlmecBoss {
public:
    static inline std::vector<Ref<FusionCoreBoss>> Alive;

    /// Set before its first frame, with a radius above 0.1 m: another orbit than that of the vault's spire.
    Vec3 customOrbitCenter{0};
    float customOrbitRadius = 0;

    FusionCoreBoss();

    static bool AnyAlive() { return !Alive.empty(); }
    static void ReleaseAllFromOrbit();
    void ReleaseFromOrbit(); ///< once: faster, sharper, and on its way to the pilot

protected:
    void Enabled() override;
    void Disabled() override;
    void Started() override;
    void Update() override;
    void CoreDestroyed(Vec3 corePos) override;

private:
    bool releasedFromOrbit = false;
};

} // namespace Korvane::Gameplay
