#pragma once
#include "engine/core/Component.h"
#include "engine/render/ParticleSystem.h"
#include "game/common/Korvane.h"
#include "game/fx/Bursts.h"

#include <vector>

namespace Korvane::FX {

class FlashLight;

/// A level's sparks, smoke and flashes of light, for shots, hits, carves and deaths. In a level without one, the static calls do
/// nothing. Places are in the world, in metres; directions need no unit length.
class FxSystem : public Component {
public:
    static constexpr int MostSparks = 4000, MostSmoke = 3000;
    static constexpr int CrowdedSparks = 2000; ///< with more alive, new bursts are halved

    static FxSystem* Instance(); ///< none in a level without one

    int flashLightCount = 16; ///< flashes that can shine at once; a further one takes the place of the oldest

    /// They fly off about `normal`.
    static void Sparks(Vec3 position, Vec3 normal, const Spray& spray);
    /// A flat ring that flies apart across `normal`, whatever the spray's `spread`.
    static void Disc(Vec3 position, Vec3 normal, const Spray& spray);
    static void Inhale(Vec3 centre, const Gathering& gathering);
    static void Smoke(Vec3 position, Vec3 velocity, const Puff& puff);
    static void Flash(Vec3 position, const Gleam& gleam);
    /// The usual blast: flashes, sparks, smoke and a pop of light.
    static void Explosion(Vec3 position, float scale, Color fireColor);
    static void FlashPop(Vec3 position, Color tint, float scale);
    static void ShockRing(Vec3 position, Color color, float scale);

    int SparkCount() const { return sparks ? sparks->Alive() : 0; }
    int SmokeCount() const { return smoke ? smoke->Alive() : 0; }

protected:
    void Created() override;
    void BeforeRender() override;

private:
    ParticleSystem& CreateSparks();
    ParticleSystem& CreateSmoke();
    static int Allowed(int count);
    static void Throw(Vec3 from, Vec3 direction, const Spray& spray);
    FlashLight* NextFlash();

    Ref<ParticleSystem> sparks, smoke;
    std::vector<Ref<FlashLight>> flashes;
};

} // namespace Korvane::FX
