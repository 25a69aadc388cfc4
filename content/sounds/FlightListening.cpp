#include "content/sounds/FlightListening.h"

#include "content/levels/Visit.h"
#include "content/sounds/Fourier.h"
#include "content/sounds/Listening.h"
#include "engine/app/App.h"
#include "engine/audio/AudioDevice.h"
#include "engine/audio/Soundscape.h"
#include "engine/core/SceneObject.h"
#include "game/audio/KorvaneAudio.h"
#include "game/debugtools/KeyScript.h"
#include "game/debugtools/Recorder.h"
#include "game/pilot/PlayerVitals.h"

#include <set>

namespace Korvane::Content {
namespace {

using namespace Engine;

/// A shot on its way to the ears.
struct Shot {
    size_t at; ///< in stereo samples of the recording
    std::shared_ptr<AudioClip> clip;
    float level;
};

constexpr size_t Moment = 4096; ///< samples in which a shot's first blow stands out or doesn't
constexpr size_t Octaves = 6;   ///< from 190 Hz on: lower tones don't tell one shot from another
using Spectrum = std::array<double, Octaves>;

Spectrum Octave(std::vector<std::complex<float>> samples)
{
    constexpr float Lowest = 190;
    samples.resize(Moment);
    FourierTransform(samples);
    Spectrum energy{};
    for (size_t i = 1; i < Moment; ++i) {
        const float hertz = static_cast<float>(std::min(i, Moment - i)) * Mixer::Rate / Moment;
        if (const float octave = std::log2(hertz / Lowest); octave >= 0 && octave < Octaves)
            energy[static_cast<size_t>(octave)] += std::norm(samples[i]);
    }
    return energy;
}

/// Whether the shot is at least as loud as everything else in some octave.
bool StandsOut(const Shot& shot, const std::vector<float>& heard)
{
    std::vector<std::complex<float>> all, alone; // left and right as one complex number keep the energy of both
    for (size_t i = 0; i < Moment && 2 * (shot.at + i) + 1 < heard.size(); ++i)
        all.emplace_back(heard[2 * (shot.at + i)], heard[2 * (shot.at + i) + 1]);
    const std::vector<float>& samples = shot.clip->Samples();
    for (size_t i = 0; i < std::min(Moment, samples.size()); ++i)
        alone.emplace_back(shot.level * samples[i], 0.0f);
    const Spectrum whole = Octave(std::move(all)), one = Octave(std::move(alone));
    for (size_t octave = 0; octave < Octaves; ++octave)
        if (one[octave] > whole[octave] / 2)
            return true;
    return false;
}

class Listener {
public:
    Listener()
    {
        for (int i = 0; i < 32; ++i) // each call returns another variant
            shotClips.insert(KorvaneAudio::Clip(SoundId::DroneShot));
        AudioDevice::Heard();
    }

    void Frame()
    {
        const size_t before = heard.size() / 2;
        App::Frame();
        const std::vector<float> now = AudioDevice::Heard();
        heard.insert(heard.end(), now.begin(), now.end());
        const Soundscape& scape = Soundscape::The();
        voices += static_cast<double>(scape.sounding.size());
        ++frames;
        for (const Ref<AudioSource>& source : scape.sounding)
            if (source && source->IsPlaying() && source->Time() == 0 && shotClips.contains(source->clip)) {
                const float away = glm::distance(source->Pose().Position(), scape.earsPlace);
                shots.push_back({before, source->clip,
                                 source->volume * source->nearest / std::clamp(away, source->nearest, source->farthest)});
            }
    }

    void Tell() const
    {
        Wave wave{Length{0}};
        float peak = 0;
        std::set<size_t> over; // tenths of a second
        for (size_t i = 0; i + 1 < heard.size(); i += 2) {
            wave.samples.push_back((heard[i] + heard[i + 1]) / 2);
            const float loudest = std::max(std::abs(heard[i]), std::abs(heard[i + 1]));
            peak = std::max(peak, loudest);
            if (loudest > 1)
                over.insert(i / 2 / (Mixer::Rate / 10));
        }
        const float loudest = Loudness(wave);
        wave.endless = true; // counts as a whole
        fmt::print("loudness {:.1f} dB, {:.1f} at its loudest; peak {:+.1f} dB, over full scale in {} tenths of a second\n",
                   Loudness(wave), loudest, 20 * std::log10(std::max(peak, 1e-6f)), over.size());
        const auto clear = std::ranges::count_if(shots, [&](const Shot& shot) { return StandsOut(shot, heard); });
        fmt::print("{:.0f} sounds at a time; {} of {} enemy shots stand out\n", voices / std::max(frames, 1), clear,
                   shots.size());
    }

private:
    std::set<std::shared_ptr<AudioClip>> shotClips;
    std::vector<float> heard;
    std::vector<Shot> shots;
    double voices = 0;
    int frames = 0;
};

} // namespace

int ListenToFlight(int count, const char* const* words)
{
    const auto line = Visit(count, words);
    if (!line)
        return 2;
    App::Frame();
    App::Frame();
    if (line->pose)
        DebugTools::Place(*line->pose);

    DebugTools::KeyScript keys = DebugTools::KeyScript::Parse(line->keys.empty() ? DebugTools::UsualFlight : line->keys);
    Listener listener;
    for (int frame = 0; frame < Round(line->seconds * FramesPerSecond); ++frame) {
        keys.Play(std::fmod(static_cast<float>(frame) / FramesPerSecond, keys.Length()));
        if (auto* vitals = FindFirst<Gameplay::PlayerVitals>(); vitals && vitals->Hull < 100)
            vitals->ResetVitals();
        listener.Frame();
    }
    listener.Tell();
    App::Stop();
    return 0;
}

} // namespace Korvane::Content
