#pragma once
#include "game/enemies/UlmecBoss.h"

namespace Korvane::Gameplay {

/// The hive's heart. She cries out as she is cut, bears her young into the fight, and leaves the last anchor key.
class HiveMotherBoss : public UlmecBoss {
public:
    static inline Ref<HiveMotherBoss> Active; ///< the live one, or none

    HiveMotherBoss();

protected:
    void Enabled() override;
    void Disabled() override;
    void Started() override;
    void Update() override;
    void CoreDestroyed(Vec3 corePos) override;
    Vec3 EscortBias() const override;
    void EscortCame() override;

private:
    int lastSquelchSolid = 1; ///< cells she had when she cried last
};

} // namespace Korvane::Gameplay
