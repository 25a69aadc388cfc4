/*
 * Keeps each sound's place in its clip on the game's clock and mirrors it into a mixer voice where
 * there is a mixer. Play makes a Playback and enters the source in the soundscape's list; Advance
 * then moves the position and starts or changes the voice. Silence gives up the voice alone, so
 * the next Advance can start a new one from the kept position, while Stop drops the playback too.
 */
#include "engine/audio/Soundscape.h"
#include "engine/core/Clock.h"
#include "engine/core/SceneObject.h"

namespace Engine {
namespace {

constexpr float SpeedOfSound = 343;
/// A pitch of 0 would play forever, and OpenAL refuses it.
constexpr float LowestPitch = 0.01f;

} // namespace

struct AudioSource::Playback {
    std::shared_ptr<AudioClip> clip;
    double at = 0;      ///< seconds into the clip
    bool begun = false; ///< a sound doesn't advance in the frame that starts it
    Vec3 place{0};
    Mixer::Voice voice = 0;
};

AudioSource::AudioSource() = default;
AudioSource::~AudioSource() { Stop(); }

void AudioSource::Play()
{
    // Taken out first because Stop sets it to 0: Seek(3) and then Play begins at 3 s, and the Play
    // after that at 0.
    const float from = std::exchange(startAt, 0.0f);
    Stop();
    // A loop may start while its object is inactive: it keeps a playback without a voice until
    // Advance finds it active. A single sound is dropped instead.
    if (!clip || !(loop || (Object().IsActive() && IsEnabled())))
        return;
    playback = std::make_unique<Playback>(Playback{clip, from});
    playback->place = Pose().Position();
    auto& sounding = Soundscape::The().sounding;
    if (std::ranges::find(sounding, this) == sounding.end())
        sounding.push_back(*this);
}

void AudioSource::Stop()
{
    Silence(true);
    playback.reset();
    startAt = 0;
}

bool AudioSource::IsPlaying() const { return playback != nullptr; }
float AudioSource::Time() const { return playback ? static_cast<float>(playback->at) : startAt; }

void AudioSource::Seek(float seconds)
{
    if (!playback) {
        startAt = seconds;
        return;
    }
    Silence(true); // a new voice starts at the new place
    playback->at = seconds;
}

void AudioSource::Disabled()
{
    // A loop keeps its playback, so it goes on from the same position once it is enabled again.
    if (!loop)
        Stop();
}

void AudioSource::Silence(bool cut)
{
    if (playback && playback->voice)
        if (Mixer* mixer = Soundscape::The().mixer.get())
            mixer->End(playback->voice, playback->clip, cut);
    if (playback)
        playback->voice = 0;
}

void AudioSource::Advance(float seconds)
{
    Soundscape& scape = Soundscape::The();
    // Returns before the position moves, so a paused sound resumes where it was.
    if (!Object().IsActive() || !IsEnabled() || ((scape.paused || Clock::The().rests) && !ignoresPause))
        return Silence(true);

    const Vec3 place = Pose().Position();
    float heardPitch = std::max(pitch, LowestPitch);
    if (doppler > 0 && inRoom && seconds > 0 && playback->begun) {
        // Teleporting is no motion, hence the speed limit.
        const Vec3 toEars = Normalised(scape.earsPlace - place), speed = (place - playback->place) / seconds;
        // Speed along the line from the sound to the ears. The limit keeps the divisor below at
        // 171.5 or more.
        const auto closing = [&](Vec3 v) {
            return std::clamp(doppler * glm::dot(v, toEars), -SpeedOfSound / 2, SpeedOfSound / 2);
        };
        // With still ears and doppler 1, a sound approaching at 34.3 m/s is raised by 343 / 308.7,
        // about 1.11. Ears that move away lower the pitch.
        heardPitch *= (SpeedOfSound - closing(scape.earsSpeed)) / (SpeedOfSound - closing(speed));
    }
    playback->place = place;

    const AudioClip& playing = *playback->clip;
    if (playback->begun)
        playback->at += seconds * heardPitch;
    playback->begun = true;
    if (!playing.IsStream() && playback->at >= playing.Seconds()) {
        // A clip without samples ends even as a loop, as it has no length to wrap around.
        if (!loop || playing.Samples().empty()) {
            Silence(false);
            playback.reset();
            return;
        }
        // Keeps the overshoot: 2.3 s into a loop of 2 s becomes 0.3 s.
        playback->at = std::fmod(playback->at, playing.Seconds());
    }

    Mixer* mixer = scape.mixer.get();
    if (!mixer) {
        if (playing.IsStream()) { // its producer must keep running although nothing is heard
            std::vector<float> unheard(static_cast<size_t>(seconds * playing.Rate()));
            playing.fill(unheard);
        }
        return;
    }
    const float side = std::clamp(pan, -1.0f, 1.0f);
    const Mixer::Manner manner{.volume = volume,
                               .pitch = heardPitch,
                               .place = inRoom ? place : Vec3{side, 0, std::sqrt(1 - side * side)},
                               .inRoom = inRoom,
                               .loop = loop,
                               .nearest = nearest,
                               .farthest = farthest};
    // Start returns 0 when no voice is free, so the next Advance tries again, from the position
    // reached by then.
    if (playback->voice)
        mixer->Change(playback->voice, manner);
    else
        playback->voice = mixer->Start(playback->clip, static_cast<float>(playback->at), manner);
}

} // namespace Engine
