#pragma once
#include "engine/core/SceneObject.h"
#include "engine/physics/SweptBody.h"
#include "engine/render/Light.h"
#include "game/common/Korvane.h"

namespace Korvane::Flight {

/// A burning charge: flies, sticks to the level, lights the way and dies down. Falls again when what it sticks to is
/// shot away. Its launcher keeps it for the next throw.
class Flare : public Component {
public:
    static constexpr float Radius = 0.07f;
    static constexpr float GlowSize = 0.13f;

    void Setup(SweptBody& itsBody, PointLight& light, float intensity, SceneObject& itsVisual);
    void Fire(Vec3 position, Vec3 velocity, float lifetime);
    void Extinguish();

    bool Active() const { return burning; }
    float Age() const { return age; }             ///< seconds since launch
    float SpawnTime() const { return spawnTime; } ///< game time of launch

protected:
    void Update() override;
    void Touched(const Contact& contact) override;

private:
    void Burn();
    void HoldOn();

    Ref<SweptBody> body;
    Ref<PointLight> glow;
    Ref<SceneObject> visual;
    float baseIntensity = 0;
    float life = 0, age = 0, spawnTime = 0;
    float checkTimer = 0; ///< seconds to the next look at what it sticks to
    bool burning = false, stuck = false;
};

} // namespace Korvane::Flight
