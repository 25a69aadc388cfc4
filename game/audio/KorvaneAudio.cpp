#include "game/audio/KorvaneAudio.h"

#include "engine/core/Hooks.h"
#include "engine/core/Log.h"
#include "engine/core/Random.h"
#include "engine/core/Resources.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/audio/ProceduralAudio.h"
#include "game/audio/SoundBank.h"
#include "game/audio/SoundSpecs.h"

#include <optional>

namespace Korvane::Audio::KorvaneAudio {
namespace {

constexpr int Pool2D = 10, Pool3D = 24;
/// For loops on objects whose sound has no distances of its own.
constexpr float LoopMinDistance = 6, LoopMaxDistance = 55;

/// A reusable player of one-shots.
struct Voice {
    Ref<AudioSource> source;
    SoundId id = SoundId::None;
    float started = 0;
};

std::optional<SoundBank> bank;
bool bankLoaded = false;
Ref<SceneObject> host;
std::vector<Voice> voices2D, voices3D;
std::map<SoundId, float> lastPlayed;
std::map<SoundId, int> nextVariant;
std::array<Ref<AudioSource>, 2> ambience; ///< for the left and the right ear

SoundBank* Bank()
{
    if (std::exchange(bankLoaded, true))
        return bank ? &*bank : nullptr;
    auto file = Resources::Load(SoundBank::ResourcePath);
    if (!file) {
        Log::Warning("No sound bank in Resources: using procedural placeholders.");
        return nullptr;
    }
    try {
        bank.emplace(std::move(*file));
    } catch (const std::exception& fault) {
        Log::Warning("The sound bank is broken ({}): using procedural placeholders.", fault.what());
    }
    return bank ? &*bank : nullptr;
}

Voice MakeVoice(std::string name, bool spatial)
{
    AudioSource& source = SceneObject::Create(std::move(name), *host).Add<AudioSource>();
    source.inRoom = spatial;
    return {source};
}

void EnsureHost()
{
    if (host)
        return;
    host = SceneObject::Create("Korvane Audio");
    host->KeepAcrossScenes();
    voices2D.clear();
    voices3D.clear();
    for (int i = 0; i < Pool2D; ++i)
        voices2D.push_back(MakeVoice(fmt::format("2D Voice {}", i), false));
    for (int i = 0; i < Pool3D; ++i)
        voices3D.push_back(MakeVoice(fmt::format("3D Voice {}", i), true));
}

/// The voice for a new sound. A sound that has reached its limit cuts its own oldest voice, even while others are free.
Voice& Acquire(std::vector<Voice>& voices, SoundId id, int maxVoices)
{
    Voice *free = nullptr, *oldest = nullptr, *oldestOwn = nullptr;
    int own = 0;
    const auto keepOlder = [](Voice*& kept, Voice& other) {
        if (!kept || other.started < kept->started)
            kept = &other;
    };
    for (Voice& voice : voices) {
        if (!voice.source->IsPlaying()) {
            free = free ? free : &voice;
            continue;
        }
        keepOlder(oldest, voice);
        if (voice.id == id) {
            ++own;
            keepOlder(oldestOwn, voice);
        }
    }
    if (oldestOwn && own >= maxVoices)
        return *oldestOwn;
    return free ? *free : *oldest;
}

float Jitter(float share) { return 1 + EffectRandom().Range(-share, share); }

struct Manner {
    std::optional<Vec3> position;
    float pan = 0, volumeScale = 1, pitchScale = 1, rangeScale = 1;
};

void Play(SoundId id, Manner how)
{
    const Spec* spec = FindSpec(id);
    if (!spec)
        return;
    const float now = Time::Unscaled();
    if (const auto last = lastPlayed.find(id);
        spec->minInterval > 0 && last != lastPlayed.end() && now - last->second < spec->minInterval)
        return;

    if (const auto clip = Clip(id)) {
        EnsureHost();
        const bool spatial = spec->IsSpatial() && how.position;
        Voice& voice = Acquire(spatial ? voices3D : voices2D, id, spec->maxVoices);
        voice.id = id;
        voice.started = now;
        lastPlayed[id] = now;

        AudioSource& source = *voice.source;
        source.clip = clip;
        source.volume = Clamp01(spec->volume * how.volumeScale * Jitter(spec->volumeJitter));
        source.pitch = spec->pitch * how.pitchScale * Jitter(spec->pitchJitter);
        if (spatial) {
            source.Pose().SetPosition(*how.position);
            source.nearest = spec->minDistance * how.rangeScale;
            source.farthest = spec->maxDistance * how.rangeScale;
        } else {
            source.pan = how.pan;
        }
        source.Play();
    }
    if (spec->layer != SoundId::None && spec->layer != id) {
        how.rangeScale = 1;
        Play(spec->layer, how);
    }
}

} // namespace

void Play2D(SoundId id, float pan, float volumeScale, float pitchScale)
{
    Play(id, {.pan = pan, .volumeScale = volumeScale, .pitchScale = pitchScale});
}

void PlayAt(SoundId id, Vec3 position, float volumeScale, float pitchScale)
{
    Play(id, {.position = position, .volumeScale = volumeScale, .pitchScale = pitchScale});
}

void PlayAtGain(SoundId id, Vec3 position, float gainDb, float pitchScale)
{
    const float gain = std::pow(10.0f, gainDb / 20);
    const float range = std::max(1.0f, gain * Volume(id));
    Play(id, {.position = position, .volumeScale = gain / range, .pitchScale = pitchScale, .rangeScale = range});
}

std::shared_ptr<AudioClip> Clip(SoundId id)
{
    SoundBank* sounds = Bank();
    if (const SoundBank::Clips* clips = sounds ? sounds->Get(id) : nullptr) {
        const int count = static_cast<int>(clips->size());
        if (count == 1)
            return clips->front();
        int& variant = nextVariant[id]; // never the same twice in a row
        variant = (variant + 1 + EffectRandom().Range(0, count - 1)) % count;
        return (*clips)[static_cast<size_t>(variant)];
    }
    const Spec* spec = FindSpec(id);
    return spec && spec->fallback ? spec->fallback() : nullptr;
}

void StartLoop(AudioSource& player, SoundId id)
{
    player.clip = Clip(id);
    if (!player.clip)
        return;
    player.Seek(EffectRandom().Range(0.0f, 0.9f) * player.clip->Seconds());
    player.Play();
}

float Volume(SoundId id)
{
    const Spec* spec = FindSpec(id);
    return spec ? spec->volume : 1;
}

AudioSource* AttachLoop(SceneObject* target, SoundId id, float volumeScale)
{
    const Spec* spec = FindSpec(id);
    const auto clip = target && spec ? Clip(id) : nullptr;
    if (!clip)
        return nullptr;
    AudioSource& source = target->Add<AudioSource>();
    source.clip = clip;
    source.loop = true;
    source.inRoom = spec->IsSpatial();
    source.nearest = spec->minDistance > 0 ? spec->minDistance : LoopMinDistance;
    source.farthest = spec->maxDistance > 0 ? spec->maxDistance : LoopMaxDistance;
    source.volume = Clamp01(spec->volume * volumeScale);
    source.pitch = spec->pitch;
    source.Play();
    return &source;
}

void SetAmbience(SoundId id)
{
    if (SoundBank* sounds = Bank())
        sounds->Prepare(); // loads all sounds at the start of a level: in a fight, that would stutter
    const Spec* spec = FindSpec(id);
    const auto clip = spec ? Clip(id) : nullptr;
    if (!clip) {
        for (const Ref<AudioSource>& ear : ambience)
            if (ear)
                ear->Stop();
        return;
    }
    EnsureHost();
    if (ambience[0] && ambience[0]->IsPlaying() && ambience[0]->clip == clip)
        return;
    // Each ear hears another part of the loop, so that a cave sounds around the pilot and not inside the head.
    constexpr float EachEar = 0.6f;
    for (size_t i = 0; i < ambience.size(); ++i) {
        if (!ambience[i])
            ambience[i] = host->Add<AudioSource>();
        AudioSource& ear = *ambience[i];
        ear.inRoom = false;
        ear.loop = true;
        ear.pan = i == 0 ? -1.0f : 1.0f;
        ear.clip = clip;
        ear.volume = spec->volume * EachEar;
        ear.pitch = spec->pitch;
        ear.Stop();
        ear.Seek(clip->Seconds() / 2 * static_cast<float>(i));
        ear.Play();
    }
}

void StopAll()
{
    Gameplay::ProceduralAudio::StopAll();
    for (const auto* voices : {&voices2D, &voices3D})
        for (const Voice& voice : *voices)
            if (voice.source)
                voice.source->Stop();
}

void ResetStatics()
{
    bank.reset();
    bankLoaded = false;
    host = nullptr;
    voices2D.clear();
    voices3D.clear();
    lastPlayed.clear();
    nextVariant.clear();
    ambience = {};
}
static const Hooks::Anew atLoad(ResetStatics);

} // namespace Korvane::Audio::KorvaneAudio
