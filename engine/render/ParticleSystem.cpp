#include "engine/render/ParticleSystem.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/Queries.h"
#include "engine/render/FrameWriter.h"

namespace Engine {
namespace {

constexpr int Batch = 256;
constexpr float LookAhead = 0.12f; ///< seconds of flight that one ray answers for
constexpr float RestSpeed = 0.25f; ///< slower than this after a bounce, a particle stays where it is
constexpr float Skin = 0.01f;      ///< metres kept from what is solid

} // namespace

void ParticleSystem::Emit(const Particle& particle, float age)
{
    if (Alive() >= most || !(particle.life > age))
        return;
    alive.push_back({particle, age});
    bounds.Add(particle.position);
}

void ParticleSystem::Prewarm(float seconds)
{
    for (int i = Floor(seconds * rate); i > 0; --i)
        Emit(source(), static_cast<float>(i) / rate);
}

/// A gentle swirl without sources or sinks, so that smoke neither gathers nor parts.
Vec3 ParticleSystem::Wandering(Vec3 place) const
{
    const Vec3 p = (place * noiseScale + Time::Now() * 0.25f) * 6.0f;
    return (Vec3{std::sin(p.y) + std::sin(p.z * 2.1f), std::sin(p.z) + std::sin(p.x * 2.3f),
                 std::sin(p.x) + std::sin(p.y * 1.9f)}) *
           (noise / 2);
}

/// Follows the chord of the coming bit of flight. Its ends lie on the curve and the curve lies above it, so nothing sinks
/// into a floor.
void ParticleSystem::Look(Live& particle, float seconds) const
{
    const Particle& now = particle.now;
    const float until = LookAhead + seconds; // the next look comes up to a frame late
    const Vec3 way = now.velocity * until + Physics::Gravity * (gravity * until * (until + seconds) / 2);
    const float length = glm::length(way);
    const Hit hit = Physics::Ray(now.position, way, length + Skin * 2, collisionMask);
    particle.meets = hit ? particle.age + until * (hit.distance - Skin) / length : INFINITY;
    particle.lookAgain = particle.age + LookAhead;
    particle.place = hit.point + hit.normal * Skin;
    particle.wall = hit.normal;
}

void ParticleSystem::Bounce(Live& particle) const
{
    Particle& now = particle.now;
    const float into = std::min(glm::dot(now.velocity, particle.wall), 0.0f);
    now.position = particle.place;
    now.velocity = (now.velocity - particle.wall * (into * (1 + bounce))) * (1 - dampen);
    particle.rests = particle.wall.y > 0.7f && glm::length(now.velocity) < RestSpeed;
    particle.age += lifeLost * now.life;
    particle.lookAgain = particle.age;
}

void ParticleSystem::Move(Live& particle, float seconds) const
{
    Particle& now = particle.now;
    if (collides && !particle.rests && particle.age >= particle.lookAgain)
        Look(particle, seconds);
    particle.age += seconds;
    now.turn += now.spin * seconds;
    if (particle.rests)
        return;
    now.velocity += Physics::Gravity * (gravity * seconds);
    now.velocity *= std::exp(-drag * seconds);
    if (noise > 0)
        now.position += Wandering(now.position) * seconds;
    if (collides && particle.age >= particle.meets)
        Bounce(particle);
    else
        now.position += now.velocity * seconds;
}

void ParticleSystem::LateUpdate()
{
    const float seconds = Time::Delta();
    if (seconds > 0)
        for (due += rate * seconds; due >= 1; --due)
            Emit(source());
    if (seconds <= 0 || alive.empty())
        return;
    Jobs::ForRange(Alive(), Batch, [&](int first, int end) {
        for (int i = first; i < end; ++i)
            Move(alive[i], seconds);
    });
    std::erase_if(alive, [](const Live& particle) { return particle.age >= particle.now.life; });
    bounds = {};
    float largest = 0;
    for (const Live& particle : alive) {
        bounds.Add(particle.now.position);
        largest = std::max(largest, particle.now.size * (1 + length) + glm::length(particle.now.velocity) * stretch);
    }
    if (!alive.empty())
        bounds = bounds.Grown(largest);
}

void ParticleSystem::Describe(FrameWriter& writer)
{
    if (!alive.empty())
        writer.Add({.shape = DrawBatch::Shape::Sprite,
                    .material = material.get(),
                    .overrides = &overrides,
                    .bounds = bounds,
                    .layer = Object().Layer(),
                    .records = this,
                    .count = Alive()});
}

void ParticleSystem::WriteRecords(const RecordSpace& records, const ViewDescription& view) const
{
    std::vector<std::pair<float, int>> order(sorted ? alive.size() : 0);
    for (size_t i = 0; i < order.size(); ++i)
        order[i] = {-glm::dot(alive[i].now.position - view.position, view.forward), static_cast<int>(i)};
    std::sort(order.begin(), order.end());
    for (int i = 0; i < Alive(); ++i) {
        const Live& particle = alive[sorted ? order[i].second : i];
        const Particle& now = particle.now;
        const float share = particle.age / now.life, half = now.size * sizes.At(share) / 2;
        Vec4* record = records[i];
        record[0] = Vec4(now.position, half);
        record[1] = Vec4(glm::radians(now.turn), now.life, 0, share);
        record[2] = now.color * Vec4(1, 1, 1, alphas.At(share));
        if (const float speed = glm::length(now.velocity); stretch > 0 && speed > 1e-3f) {
            const Vec3 tail = now.velocity / speed * (half * length + speed * stretch / 2);
            record[0] = Vec4(now.position - tail, -half); // the particle is the head of its tail
            record[1] = Vec4(tail, share);
        } else {
            // A puff that the eye flies into thins out instead of being cut by the near plane.
            record[2].a *= Clamp01(glm::dot(now.position - view.position, view.forward) / std::max(half, 1e-3f) - 0.3f);
        }
    }
}

} // namespace Engine
