#include "engine/audio/Sound.h"
#include "engine/audio/AudioDevice.h"
#include "engine/core/Time.h"
#include "tests/Play.h"

#include <gtest/gtest.h>
#include <numbers>

using namespace Engine;

namespace {

std::shared_ptr<AudioClip> Tone(float seconds, float hertz = 441)
{
    std::vector<float> samples(static_cast<size_t>(seconds * 44100));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = 0.5f * std::sin(2 * std::numbers::pi_v<float> * hertz * static_cast<float>(i) / 44100);
    return AudioClip::Create("Tone", std::move(samples));
}

AudioSource& Source(std::shared_ptr<AudioClip> clip, Vec3 place = Zero)
{
    AudioSource& source = SceneObject::Create("Source").Add<AudioSource>();
    source.Pose().SetPosition(place);
    source.clip = std::move(clip);
    source.nearest = 10;
    source.farthest = 40;
    return source;
}

/// Mean loudness of each ear over the next frames.
Vec2 Loudness(Play& play, float seconds = 0.25f)
{
    play.Frames(4); // until gains have settled
    AudioDevice::Heard();
    play.Seconds(seconds);
    const std::vector<float> heard = AudioDevice::Heard();
    Vec2 energy{0};
    for (size_t i = 0; i + 1 < heard.size(); i += 2)
        energy += Vec2{heard[i] * heard[i], heard[i + 1] * heard[i + 1]};
    return glm::sqrt(energy / std::max(1.0f, static_cast<float>(heard.size() / 2)));
}

/// Frequency of the left ear's wave in hertz.
float Frequency(Play& play)
{
    AudioDevice::Heard();
    play.Seconds(1);
    const std::vector<float> heard = AudioDevice::Heard();
    int rises = 0;
    for (size_t i = 2; i < heard.size(); i += 2)
        rises += heard[i - 2] < 0 && heard[i] >= 0;
    return static_cast<float>(rises);
}

} // namespace

TEST(Sound, KeepsTheGamesTimeWithoutASoundCard)
{
    Play play;
    AudioSource& source = Source(Tone(0.5f));
    source.Play();
    play.Seconds(0.25f);
    EXPECT_TRUE(source.IsPlaying());
    EXPECT_NEAR(source.Time(), 0.25f, 0.02f);
    Audio::SetPaused(true);
    play.Seconds(1);
    EXPECT_TRUE(source.IsPlaying());
    EXPECT_NEAR(source.Time(), 0.25f, 0.02f);
    Audio::SetPaused(false);
    source.pitch = 2;
    play.Seconds(0.15f);
    EXPECT_FALSE(source.IsPlaying());

    source.Seek(0.4f); // a stopped source begins its next sound there
    source.Play();
    play.Seconds(0.1f);
    EXPECT_FALSE(source.IsPlaying());

    source.loop = true;
    source.Play();
    play.Seconds(2);
    EXPECT_TRUE(source.IsPlaying());
    EXPECT_LT(source.Time(), 0.5f);
}

TEST(Sound, SleepsWithItsObject)
{
    Play play;
    AudioSource& once = Source(Tone(5));
    AudioSource& loop = Source(Tone(5));
    loop.loop = true;
    once.Play();
    loop.Play();
    EXPECT_GT(Loudness(play).x, 0.1f);
    once.Object().SetActive(false);
    loop.Object().SetActive(false);
    EXPECT_FALSE(once.IsPlaying());
    EXPECT_EQ(Loudness(play).x, 0);
    once.Play(); // nobody can hear it begin
    once.Object().SetActive(true);
    EXPECT_EQ(Loudness(play).x, 0);
    loop.Object().SetActive(true);
    EXPECT_GT(Loudness(play).x, 0.1f);
    loop.Object().Destroy();
    EXPECT_EQ(Loudness(play).x, 0);
}

TEST(Sound, ComesFromItsPlace)
{
    Play play;
    AudioListener& ears = SceneObject::Create("Ears").Add<AudioListener>();
    AudioSource& source = Source(Tone(1), {5, 0, 0});
    source.loop = true;
    source.Play();
    Vec2 heard = Loudness(play);
    EXPECT_GT(heard.y, 10 * heard.x); // +x is right
    ears.Pose().SetRotation(Euler(0, 90, 0));
    heard = Loudness(play);
    EXPECT_NEAR(heard.x, heard.y, 0.01f); // now it is ahead
    source.Pose().SetPosition({0, 0, 5});
    heard = Loudness(play);
    EXPECT_GT(heard.x, 10 * heard.y); // the sound that was ahead is now on the left

    ears.Pose().SetRotation(NoTurn);
    const struct {
        float distance, share;
    } falls[] = {{1, 1}, {10, 1}, {20, 0.5f}, {40, 0.25f}, {400, 0.25f}};
    const float full = Loudness(play).x;
    for (const auto& fall : falls) {
        source.Pose().SetPosition({0, 0, fall.distance});
        EXPECT_NEAR(Loudness(play).x / full, fall.share, 0.02f) << fall.distance << " m";
    }

    source.inRoom = false;
    EXPECT_NEAR(Loudness(play).x, full, 0.01f); // whatever the distance of its object
    source.pan = -1;
    heard = Loudness(play);
    EXPECT_GT(heard.x, 10 * heard.y);
}

TEST(Sound, RisesAsItComesNearerWhereAsked)
{
    Play play;
    AudioSource& source = Source(Tone(1), {0, 0, 100});
    source.loop = true;
    source.nearest = source.farthest = 1000;
    class Approach : public Component {
        void Update() override { Pose().Translate({0, 0, -34.3f * Engine::Time::Delta()}); }
    };
    source.Object().Add<Approach>();
    source.Play();
    play.Frames(4);
    EXPECT_NEAR(Frequency(play), 441, 3);
    source.doppler = 1;
    play.Frames(4);
    EXPECT_NEAR(Frequency(play), 441 / 0.9f, 5);
}

TEST(Sound, StreamsAskForSamplesWhetherHeardOrNot)
{
    Play play;
    size_t asked = 0;
    AudioSource& source = Source(AudioClip::Stream("Voice", 16000, [&](std::span<float> samples) {
        std::ranges::fill(samples, asked / 4000 % 2 ? 0.3f : -0.3f);
        asked += samples.size();
    }));
    source.Play();
    play.Seconds(1);
    EXPECT_NEAR(static_cast<float>(asked), 16000, 500);
    EXPECT_GT(Loudness(play, 1).x, 0.05f);
    EXPECT_NEAR(static_cast<float>(asked), 33000, 2500);
    source.Stop();
    size_t before = asked;
    play.Seconds(0.5f);
    EXPECT_EQ(asked, before);

    source.loop = true;
    source.Play();
    play.Frames(4);
    EXPECT_GT(asked, before);
    before = asked;
    source.Object().DestroyNow(); // a query after it may find the object gone
    play.Frame();
    EXPECT_EQ(asked, before);
}
