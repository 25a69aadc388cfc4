#pragma once
#include "engine/render/Renderer.h"

namespace Engine {

/// Small things by the thousand, in world space, emitted by hand or by a source of its own.
class ParticleSystem : public Renderer {
public:
    struct Particle {
        Vec3 position{0}, velocity{0};
        Color color{1};
        float size = 0.1f;
        float life = 1;           ///< seconds
        float turn = 0, spin = 0; ///< degrees, degrees a second
    };

    int most = 1000;                 ///< further ones are dropped
    float gravity = 0;               ///< times that of the earth
    float drag = 0;                  ///< share of speed lost each second
    float noise = 0, noiseScale = 1; ///< metres a second of wandering, and how fast it changes over a metre
    Curve sizes = Curve::Constant(1), alphas = Curve::Constant(1); ///< over 0..1 of the life
    float stretch = 0;                                             ///< metres of tail for each metre a second; 0: round
    float length = 1;                                              ///< of a stretched one, in widths
    bool sorted = false;                                           ///< far ones first
    bool collides = false;
    int collisionMask = -1;
    float bounce = 0.35f, dampen = 0.25f, lifeLost = 0.15f;

    float rate = 0;                   ///< particles a second that come by themselves,
    std::function<Particle()> source; ///< from here

    void Emit(const Particle& particle, float age = 0);
    void Prewarm(float seconds); ///< fills it as if its source had run for so long
    int Alive() const { return static_cast<int>(alive.size()); }

    Bounds WorldBounds() const override { return bounds; }
    void Describe(FrameWriter& writer) override;
    void WriteRecords(const RecordSpace& records, const ViewDescription& view) const override;

    ParticleSystem() { castsShadows = receivesShadows = false; }

protected:
    void LateUpdate() override;

private:
    struct Live {
        Particle now;
        float age = 0;
        // The way ahead is looked at now and then, not in every frame. What was seen, by age:
        float lookAgain = 0, meets = INFINITY;
        Vec3 place{0}, wall{0}; ///< where it meets something, and that thing's normal
        bool rests = false;
    };

    void Move(Live& particle, float seconds) const;
    void Look(Live& particle, float seconds) const;
    void Bounce(Live& particle) const;
    Vec3 Wandering(Vec3 place) const;

    std::vector<Live> alive;
    float due = 0; ///< particles, from its source
    Bounds bounds;
};

} // namespace Engine
