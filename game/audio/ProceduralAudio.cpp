#include "game/audio/ProceduralAudio.h"

#include "engine/core/Hooks.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"

#include <numbers>

namespace Korvane::Gameplay::ProceduralAudio {
namespace {

using Clip = std::shared_ptr<AudioClip>;

constexpr double Turn = 2 * std::numbers::pi;
constexpr int PoolSize = 12;
constexpr float MinDistance = 10, MaxDistance = 80;

std::map<std::string_view, Clip> made;
Ref<SceneObject> host;
std::vector<Ref<AudioSource>> voices2D; ///< as many as ever sounded together
std::vector<Ref<AudioSource>> pool;
size_t nextSource = 0;

/// The same name always gives the same noise.
uint64_t Hash(std::string_view name)
{
    uint64_t hash = 0xCBF29CE484222325;
    for (const char letter : name)
        hash = (hash ^ static_cast<uint8_t>(letter)) * 0x100000001B3;
    return hash;
}

float Sine(float hertz, float t) { return std::sin(static_cast<float>(Turn) * hertz * t); }

/// `sample` shapes a sine that follows `frequency`, and soft noise, at each moment `t`.
template <class Frequency, class Sample> Clip MakeSweep(std::string_view name, float seconds, Frequency frequency, Sample sample)
{
    Clip& clip = made[name];
    if (clip)
        return clip;
    std::vector<float> samples(static_cast<size_t>(std::ceil(seconds * Rate)));
    Random dice(Hash(name));
    double phase = 0;
    float noise = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const float t = static_cast<float>(i) / Rate;
        const float white = static_cast<float>(dice.Bits() >> 8) * 0x1p-23f - 1;
        noise += (white - noise) * 0.35f;
        samples[i] = std::clamp(sample(t, static_cast<float>(std::sin(phase)), noise), -1.0f, 1.0f);
        phase += frequency(t) * Turn / Rate;
        if (phase > Turn)
            phase -= Turn;
    }
    return clip = AudioClip::Create(std::string(name), std::move(samples), Rate);
}

template <class Sample> Clip Make(std::string_view name, float seconds, Sample sample)
{
    return MakeSweep(
        name, seconds, [](float) { return 0.0; }, [&](float t, float, float n) { return sample(t, n); });
}

/// 0..1 within each of the low-shield warning's two chirps, negative between and after them.
float Chirp(float t)
{
    constexpr float Length = 0.24f, Second = 0.34f;
    if (t < Length)
        return t / Length;
    return t >= Second && t < Second + Length ? (t - Second) / Length : -1;
}

AudioSource& MakeSource(SceneObject& object, bool inRoom)
{
    AudioSource& source = object.Add<AudioSource>();
    source.inRoom = inRoom;
    source.nearest = MinDistance;
    source.farthest = MaxDistance;
    return source;
}

void EnsureHost()
{
    if (host)
        return;
    host = SceneObject::Create("Procedural Audio");
    host->KeepAcrossScenes();
    voices2D.clear();
    pool.clear();
    nextSource = 0;
    for (int i = 0; i < PoolSize; ++i)
        pool.push_back(MakeSource(SceneObject::Create(fmt::format("3D Voice {}", i), *host), true));
}

void Start(AudioSource& source, const Clip& clip, float volume)
{
    source.clip = clip;
    source.volume = volume;
    source.Play();
}

} // namespace

Clip HullHit()
{
    return MakeSweep(
        "HullHit", 0.32f, [](float t) { return 55 + 40 * std::exp(-18 * t); },
        [](float t, float s, float n) { return std::exp(-11 * t) * (0.8f * s + 0.5f * n); });
}

Clip ShieldHit()
{
    return MakeSweep(
        "ShieldHit", 0.22f, [](float t) { return 900 - 1000 * t; },
        [](float t, float s, float n) { return std::exp(-16 * t) * (0.35f * s + 0.25f * n); });
}

Clip Ping()
{
    return MakeSweep(
        "ScannerPing", 1.1f, [](float t) { return 520 + 900 * std::min(1.0f, 6 * t); },
        [](float t, float s, float) {
            const float tail = t > 0.28f ? 0.35f * Sine(1420, t) * std::exp(-6 * (t - 0.28f)) : 0;
            return 0.5f * (std::exp(-5 * t) * s + tail);
        });
}

Clip EnemyShot()
{
    return MakeSweep(
        "EnemyShot", 0.16f, [](float t) { return std::max(90.0f, 380 - 1800 * t); },
        [](float t, float s, float n) { return std::exp(-22 * t) * ((s >= 0 ? 0.25f : -0.25f) + 0.2f * n); });
}

Clip Boom()
{
    return Make("ReactorBoom", 1.8f, [](float t, float n) { return std::exp(-2.4f * t) * (0.9f * n + 0.6f * Sine(38, t)); });
}

Clip Pickup()
{
    return MakeSweep(
        "Pickup", 0.3f, [](float t) { return 700 + 3200 * t; },
        [](float t, float s, float) { return 0.35f * s * std::exp(-7 * t); });
}

Clip LowHull()
{
    return Make("LowHull", 0.45f, [](float t, float) {
        return std::min(1.0f, 8 * (0.45f - t)) * std::min(1.0f, 30 * t) * 0.5f * (Sine(150, t) + 0.35f * Sine(300, t));
    });
}

Clip LowShield()
{
    return MakeSweep(
        "LowShield", 0.62f, [](float t) { return 420 + 500 * std::max(0.0f, Chirp(t)); },
        [](float t, float s, float) {
            const float w = Chirp(t);
            return w < 0 ? 0 : 0.45f * s * std::sin(std::numbers::pi_v<float> * w);
        });
}

Clip Alarm()
{
    return Make("Alarm", 1, [](float t, float) {
        const float a = std::fmod(t, 0.5f);
        return 0.22f * Sine(t < 0.5f ? 620 : 470, t) * std::min(1.0f, 40 * a) * std::min(1.0f, 40 * (0.5f - a));
    });
}

void PlayAt(const Clip& clip, Vec3 position, float volume)
{
    if (!clip)
        return;
    EnsureHost();
    size_t chosen = nextSource; // cut when all play
    for (size_t i = 0; i < pool.size(); ++i)
        if (const size_t candidate = (nextSource + i) % pool.size(); !pool[candidate]->IsPlaying()) {
            chosen = candidate;
            break;
        }
    nextSource = (nextSource + 1) % pool.size();
    pool[chosen]->Pose().SetPosition(position);
    Start(*pool[chosen], clip, volume);
}

void Play2D(const Clip& clip, float volume)
{
    if (!clip)
        return;
    EnsureHost();
    auto idle = std::ranges::find_if(voices2D, [](const Ref<AudioSource>& voice) { return !voice->IsPlaying(); });
    if (idle == voices2D.end())
        idle = voices2D.insert(idle, MakeSource(*host, false));
    Start(**idle, clip, volume);
}

void StopAll()
{
    if (!host)
        return;
    for (const auto& voices : {voices2D, pool})
        for (const Ref<AudioSource>& voice : voices)
            if (voice)
                voice->Stop();
}

void ResetStatics()
{
    made.clear();
    host = nullptr;
    voices2D.clear();
    pool.clear();
    nextSource = 0;
}
static const Hooks::Anew atLoad(ResetStatics);

} // namespace Korvane::Gameplay::ProceduralAudio
