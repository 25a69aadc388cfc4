#pragma once
#include "engine/core/Component.h"
#include "engine/core/Random.h"
#include "game/lamps/PowerLamp.h"

#include <set>

namespace Engine {
class Camera;
class PointLight;
} // namespace Engine

namespace Korvane::Facility {

/// Makes the lamps of a facility on backup power falter: every few seconds some in the pilot's view dip or surge, and a blast
/// sends a shock through those around it, of which one or two go out for good. Stands on the level root.
class PowerFluctuations : public Component {
protected:
    void Created() override;
    void Enabled() override;
    void Disabled() override;
    void Started() override;
    void Update() override;

private:
    /// Both name lamps by their place in `lamps`, which only grows.
    struct Dipping {
        size_t lamp;
        float delay;
        uint32_t seed;
    };
    struct Shocked {
        size_t lamp;
        float start;
        uint32_t seed;
        bool dies;
    };

    void Scan();
    bool TryStart(const Camera& eye);
    std::vector<size_t> InSight(const Camera& eye) const;
    std::vector<size_t> PickGroup(const std::vector<size_t>& seen);
    std::vector<size_t> Nearest(Vec3 at, float radius, size_t most, bool red) const;
    void OnShock(Vec3 at, float power);
    void Step(float now);
    void ShowSurge(PointLight& light, const PowerLamp& lamp, float level);
    uint32_t NewSeed() { return static_cast<uint32_t>(dice.Range(1, 2147483647)); }

    std::vector<PowerLamp> lamps;
    std::set<std::pair<uint32_t, uint32_t>> scanned; ///< worlds, by their tickets: addresses are used again
    std::vector<Dipping> running;
    std::vector<Shocked> shocked;
    std::vector<Ref<PointLight>> casts;
    Random dice;
    float nextAt = 0, startedAt = 0;
    bool surge = false, drawn = false;
};

} // namespace Korvane::Facility
