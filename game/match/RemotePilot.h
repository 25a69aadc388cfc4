#pragma once
#include "game/match/Messages.h"
#include "game/pilot/PilotTarget.h"

#include <string>

namespace Engine {
class SphereCollider;
}
namespace Korvane::Flight {
class ShipFlightController;
}
namespace Korvane::FX {
class BeamVisual;
}

namespace Korvane::Net {

/// Another pilot's craft in the level: it flies as its own machine says, smoothly, and can be hit.
class RemotePilot : public Gameplay::PilotTarget {
public:
    static constexpr float HullRadius = 0.75f;

    uint8_t Slot = 0;
    std::string Name;
    Net::Side Side = Net::Side::Solo;
    bool Dead = false, Seen = false;
    float Hull = 1, Shield = 1; ///< shares

    static RemotePilot& Create(SceneObject& level, uint8_t slot, const std::string& name, Net::Side side);
    void ShowMuzzleFire(Vec3 muzzle, Vec3 way);
    void PassesThrough(Flight::ShipFlightController& craft); ///< two pilots never get stuck in one another
    void Apply(const PilotSnapshot& snapshot);

    bool Alive() const override { return Seen && !Dead; }
    Vec3 Velocity() const override { return target.velocity; }
    bool IsHostile() const override;
    void TakeHit(Gameplay::HitKind kind, float harm, Vec3 from) override;

protected:
    void Update() override;

private:
    void Build();
    void Show(bool on);
    void Burst();

    PilotSnapshot target;
    float receivedAt = 0, nextFlash = 0;
    Ref<SceneObject> visuals;
    Ref<SphereCollider> hull;
    Ref<FX::BeamVisual> engine;
};

} // namespace Korvane::Net
