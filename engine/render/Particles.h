#pragma once
#include "engine/render/Renderer.h"

namespace Engine {

/// Small things by the thousand, in world space, each emitted by hand.
class ParticleSystem : public Renderer {
public:
    struct Particle {
        Vec3 position{0}, velocity{0};
        Color color{1};
        float size = 0.1f;
        float life = 1;      ///< seconds
        float turn = 0, spin = 0; ///< degrees, degrees a second
    };

    int most = 1000;          ///< further ones are dropped
    float gravity = 0;        ///< times that of the earth
    float drag = 0;           ///< share of speed lost each second
    float noise = 0, noiseScale = 1; ///< metres a second of wandering, and how fast it changes over a metre
    Curve sizes = Curve::Constant(1), alphas = Curve::Constant(1); ///< over 0..1 of the life
    float stretch = 0;        ///< metres of tail for each metre a second; 0: round
    float length = 1;         ///< of a stretched one, in widths
    bool sorted = false;      ///< far ones first
    bool collides = false;
    int collisionMask = -1;
    float bounce = 0.35f, dampen = 0.25f, lifeLost = 0.15f;

    void Emit(const Particle& particle);
    int Alive() const;
    void Clear();
    Bounds WorldBounds() const override;

    ParticleSystem();
    ~ParticleSystem() override;

protected:
    void LateUpdate() override;

private:
    friend class RenderWorld;
    struct State;
    std::unique_ptr<State> state;
};

} // namespace Engine
