#pragma once
#include "engine/core/Component.h"
#include "engine/render/ParticleSystem.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::FX {

class FlashLight;

/// A level's sparks, smoke and flashes of light. Shots, hits, carves and deaths ask it for what they look like; in a level
/// without it nothing shows. Places in metres in the world; directions need no unit length; colours may exceed 1.
class FxSystem : public Component {
public:
    static constexpr int MostSparks = 4000, MostSmoke = 3000;
    static constexpr int CrowdedSparks = 2000; ///< with more alive, new bursts are halved

    static FxSystem* Instance(); ///< none in a level without one

    int flashLightCount = 16; ///< flashes that can shine at once; a further one takes the place of the oldest

    /// A spray around `normal`: a narrow jet with a `spread` near 0, all directions above 1. Up to `white` (0..1) of each
    /// spark's colour turns white.
    void Sparks(Vec3 position, Vec3 normal, int count, Color color, float speedMin, float speedMax, float spread,
                float sizeScale = 1, float lifeScale = 1, float white = 0.5f);
    /// A flat ring that flies apart across `normal`.
    void Disc(Vec3 position, Vec3 normal, int count, Color color, float speedMin, float speedMax, float sizeScale,
              float lifeScale, float white);
    /// Sparks from all around that reach `centre` as they die.
    void Inhale(Vec3 centre, int count, Color color, float radius, float seconds, float sizeScale);
    void Smoke(Vec3 position, Vec3 velocity, float size, float lifetime, Color color);
    void Flash(Vec3 position, Color color, float intensity, float range, float duration);
    /// The usual blast: flashes, sparks, smoke and a pop of light.
    void Explosion(Vec3 position, float scale, Color fireColor);
    void FlashPop(Vec3 position, Color tint, float scale);
    void ShockRing(Vec3 position, Color color, float scale);

    int SparkCount() const { return sparks ? sparks->Alive() : 0; }
    int SmokeCount() const { return smoke ? smoke->Alive() : 0; }

protected:
    void Created() override;
    void BeforeRender() override;

private:
    struct Burst {
        Color color;
        float speedMin, speedMax, sizeScale, lifeScale, white;
    };

    ParticleSystem& CreateSparks();
    ParticleSystem& CreateSmoke();
    int Allowed(int count) const;
    void Throw(Vec3 from, Vec3 direction, const Burst& burst);
    FlashLight* NextFlash();

    Ref<ParticleSystem> sparks, smoke;
    std::vector<Ref<FlashLight>> flashes;
};

} // namespace Korvane::FX
