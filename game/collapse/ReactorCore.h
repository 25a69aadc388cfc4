#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>

namespace Engine {
class AudioSource;
class Light;
} // namespace Engine

namespace Korvane::Gameplay {

class ScanTarget;

/// Makes a voxel world the destructible heart of a level: it glows until its core is shot out, then blows up once.
class ReactorCore : public Component {
public:
    static constexpr Int3 BaseSize{13, 19, 13}; ///< cells of the standard column at scale 1
    static constexpr float Vs = 0.25f;          ///< metres a cell

    Vec3 centerLocal{0};
    std::string label = "REACTOR CORE";
    Color blastColor{0.72f, 0.18f, 1, 1};
    float glowBase = 2.5f, glowPulse = 1.2f;
    Event<ReactorCore&> Destroyed;
    bool IsDestroyed = false;

    /// The standard column, standing on a point of the floor.
    static ReactorCore& Build(SceneObject& root, Vec3 floorPoint, float scale);

    Vec3 Center() const;
    const std::string& Label() const { return label; }
    void Detonate(Vec3 corePos);

protected:
    void Started() override;
    void Update() override;

private:
    Ref<Light> glow;
    Ref<AudioSource> hum;
    Ref<ScanTarget> scan;
};

} // namespace Korvane::Gameplay
