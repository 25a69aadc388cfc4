#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class MeshRenderer;
}

namespace Korvane::Gameplay {

class PlayerVitals;

/// The craft's scanner: a pulse that grows from where it was sent and shows the markers it sweeps over.
class ScannerPing : public Component {
public:
    float cooldown = 6, range = 65, sweepSeconds = 1.4f, revealSeconds = 4;
    Color color{0.2f, 0.7f, 1, 1};

    float LastPingTime = -100;
    float WaveRadius = -1; ///< below 0: no wave runs

    float ReadyFraction() const;
    bool Ready() const { return ReadyFraction() >= 1; }
    void Ping();
    void ResetState();

protected:
    void Created() override;
    void Update() override;
    void Destroyed() override;

private:
    void Sweep(float progress);

    Ref<PlayerVitals> vitals;
    Ref<MeshRenderer> pulse;
    Vec3 origin{0};
};

} // namespace Korvane::Gameplay
