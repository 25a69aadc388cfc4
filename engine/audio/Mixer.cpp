/*
 * Turns voices into OpenAL sources and keeps their buffers for as long as the sources need them.
 * Ordinary clips are uploaded once per mixer and shared by their voices, while streams play from
 * queues of short blocks that FeedStreams refills, called by a thread for a sound card and by Mix
 * for a mixer on request. End only puts a voice on the leaving list, and a later BeginChanges
 * deletes it when its time is up. The feeder thread shares the list of streams with the callers,
 * so streamGate guards it.
 */
#include "engine/audio/Mixer.h"

#include "engine/audio/QuietErrors.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

namespace Engine {
namespace {

/// How long a voice fades when it is cut, and how long the device's buffers play on after a voice has ended.
constexpr float CutSeconds = 0.05f, EndSeconds = 0.5f;
/// Air absorption, times that of clear air: at 80 m it takes 9 dB off the high frequencies that make a shot crack.
constexpr float Haze = 4;
/// How far ahead a stream is filled: enough for a thread that wakes late, little enough for a conversation.
constexpr int StreamBlocks = 3;
// Three blocks queue 60 ms ahead. The feeder looks every quarter of a block, 5 ms.
constexpr float StreamBlockSeconds = 0.02f;

/// OpenAL looks along −z where we look along +z.
void SetPlace(ALuint voice, Vec3 place) { alSource3f(voice, AL_POSITION, place.x, place.y, -place.z); }

// Clamps before converting, because a sample of 1.2 would come to about 39,320, beyond what 16
// bits hold.
std::vector<int16_t> ToShorts(std::span<const float> samples)
{
    std::vector<int16_t> shorts(samples.size());
    std::transform(samples.begin(), samples.end(), shorts.begin(),
                   [](float s) { return static_cast<int16_t>(std::lrint(std::clamp(s, -1.0f, 1.0f) * 32767)); });
    return shorts;
}

void FillBuffer(ALuint buffer, std::span<const float> samples, int rate)
{
    const std::vector<int16_t> shorts = ToShorts(samples);
    alBufferData(buffer, AL_FORMAT_MONO16, shorts.data(), static_cast<ALsizei>(shorts.size() * sizeof(int16_t)), rate);
}

} // namespace

struct Mixer::Device {
    ALCdevice* device = nullptr;
    ALCcontext* context = nullptr;
    LPALCRENDERSAMPLESSOFT render = nullptr; ///< null unless this mixer renders on request

    // Set the device first: a null one makes this fail. The attributes are pairs closed by a 0.
    // After a failure the destructor cleans up whatever was opened.
    bool Begin(std::initializer_list<ALCint> attributes)
    {
        context = device ? alcCreateContext(device, attributes.begin()) : nullptr;
        return context && alcMakeContextCurrent(context);
    }
    ~Device()
    {
        // The order matters: a context must not be current when it is destroyed, and a device
        // closes after its contexts.
        alcMakeContextCurrent(nullptr);
        if (context)
            alcDestroyContext(context);
        if (device)
            alcCloseDevice(device);
    }
};

// A clip's buffer in one mixer. Clips may outlive the mixer, and then there is no context left to
// delete the buffer in; it went when the device closed.
struct AudioClip::Upload {
    std::weak_ptr<Mixer> owner;
    ALuint buffer = 0;

    ~Upload()
    {
        if (!owner.expired())
            alDeleteBuffers(1, &buffer);
    }
};

std::shared_ptr<Mixer> Mixer::OnCard()
{
    auto opened = std::make_unique<Device>();
    {
        const QuietErrors quiet;
        opened->device = alcOpenDevice(nullptr);
    }
    // The limiter turns the sum down when many loud sounds would otherwise clip.
    if (!opened->Begin({ALC_FREQUENCY, Rate, ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, 0}))
        return nullptr;
    return std::shared_ptr<Mixer>(new Mixer(std::move(opened)));
}

std::shared_ptr<Mixer> Mixer::OnRequest()
{
    // These functions belong to an extension and are looked up by name. Where they are missing the
    // device stays null, and Begin fails below.
    const auto openLoopback =
        reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
    auto opened = std::make_unique<Device>();
    opened->render = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
    opened->device = openLoopback ? openLoopback(nullptr) : nullptr;
    // Stereo floats, the layout that Mix reserves room for.
    if (!opened->Begin(
            {ALC_FREQUENCY, Rate, ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT, 0})) {
        Log::Warning("Sound cannot be recorded here.");
        return nullptr;
    }
    return std::shared_ptr<Mixer>(new Mixer(std::move(opened)));
}

// Full volume up to `nearest`, then falling with distance, and no further fall beyond `farthest`.
// With `nearest` 2, a sound 8 away has a gain of 2 / 8 = 0.25.
Mixer::Mixer(std::unique_ptr<Device> opened) : device(std::move(opened)) { alDistanceModel(AL_INVERSE_DISTANCE_CLAMPED); }

Mixer::~Mixer()
{
    // Assigning an empty thread asks the feeder to stop and waits for it, so it makes no more
    // OpenAL calls while the sources and the context go.
    feeder = {};
    for (const Leaving& voice : leaving)
        Remove(voice);
}

bool Mixer::IsGone() const
{
    ALCint connected = 1;
    alcGetIntegerv(device->device, ALC_CONNECTED, 1, &connected);
    return !connected;
}

Mixer::Voice Mixer::Start(const std::shared_ptr<AudioClip>& clip, float at, const Manner& manner)
{
    Voice voice = 0;
    // Clears any older error, so that the check below tells about alGenSources alone.
    alGetError();
    alGenSources(1, &voice);
    if (alGetError() != AL_NO_ERROR)
        return 0;
    Change(voice, manner);
    if (clip->IsStream()) {
        StartStream(voice, clip);
    } else {
        alSourcei(voice, AL_BUFFER, static_cast<ALint>(Uploaded(*clip)));
        alSourcei(voice, AL_LOOPING, manner.loop);
        alSourcef(voice, AL_SEC_OFFSET, at);
    }
    alSourcePlay(voice);
    return voice;
}

void Mixer::Change(Voice voice, const Manner& manner)
{
    alSourcef(voice, AL_GAIN, std::max(manner.volume, 0.0f));
    alSourcef(voice, AL_PITCH, manner.pitch);
    SetPlace(voice, manner.place);
    // Outside the room the place counts from the ears, and a rolloff of 0 keeps distance from
    // changing the volume.
    alSourcei(voice, AL_SOURCE_RELATIVE, !manner.inRoom);
    alSourcef(voice, AL_ROLLOFF_FACTOR, manner.inRoom ? 1.0f : 0.0f);
    alSourcef(voice, AL_AIR_ABSORPTION_FACTOR, manner.inRoom ? Haze : 0.0f);
    alSourcef(voice, AL_REFERENCE_DISTANCE, manner.nearest);
    alSourcef(voice, AL_MAX_DISTANCE, std::max(manner.nearest, manner.farthest));
}

void Mixer::End(Voice voice, const std::shared_ptr<AudioClip>& clip, bool cut)
{
    if (clip->IsStream()) {
        const std::scoped_lock lock(streamGate);
        // No buffer is lost here: FeedStreams leaves `idle` empty, so the stream's buffers all
        // hang in the source's queue, where Remove finds them.
        std::erase_if(streams, [&](const Stream& stream) { return stream.voice == voice; });
    }
    if (cut)
        alSourcef(voice, AL_GAIN, 0); // OpenAL glides there; a voice that just stops leaves a click
    // Holding the clip keeps its buffer alive while the source still plays from it.
    leaving.push_back({voice, clip, Time::Unscaled() + (cut ? CutSeconds : EndSeconds)});
}

void Mixer::Remove(const Leaving& gone)
{
    // Stopping marks the whole queue as played, which lets it be unqueued; OpenAL refuses to
    // delete a buffer that is still queued. An ordinary clip's buffer isn't deleted here, since
    // other voices may share it.
    alSourceStop(gone.voice);
    if (gone.clip->IsStream()) {
        ALint queued = 0;
        alGetSourcei(gone.voice, AL_BUFFERS_QUEUED, &queued);
        std::vector<ALuint> buffers(static_cast<size_t>(queued));
        alSourceUnqueueBuffers(gone.voice, queued, buffers.data());
        alDeleteBuffers(queued, buffers.data());
    }
    alDeleteSources(1, &gone.voice);
}

void Mixer::BeginChanges(Vec3 ears, Quat turn, float volume)
{
    // Holds changes back until EndChanges, which must follow each call.
    alcSuspendContext(device->context);
    std::erase_if(leaving, [&](const Leaving& voice) {
        const bool gone = voice.until <= Time::Unscaled();
        if (gone)
            Remove(voice);
        return gone;
    });
    const Vec3 ahead = turn * Forward, up = turn * Up;
    const ALfloat axes[] = {ahead.x, ahead.y, -ahead.z, up.x, up.y, -up.z};
    alListener3f(AL_POSITION, ears.x, ears.y, -ears.z);
    alListenerfv(AL_ORIENTATION, axes);
    alListenerf(AL_GAIN, volume);
}

void Mixer::EndChanges() { alcProcessContext(device->context); }

void Mixer::Mix(int count, std::vector<float>& into)
{
    // 441 samples, 10 ms or half a stream block, with a refill before each piece. A request for
    // 1,000 renders 441, 441 and 118, each appended to `into` as two floats per sample.
    constexpr int Block = static_cast<int>(Rate * StreamBlockSeconds / 2); // streams must not run dry on the way
    for (int done = 0; done < count; done += Block) {
        FeedStreams();
        const int now = std::min(Block, count - done);
        into.resize(into.size() + 2 * static_cast<size_t>(now));
        device->render(device->device, into.data() + into.size() - 2 * static_cast<size_t>(now), now);
    }
}

unsigned Mixer::Uploaded(AudioClip& clip)
{
    // Also uploads anew when the buffer belongs to another mixer, as after a reconnect; lock()
    // gives null if that one is gone. weak_from_this needs a mixer held by a shared_ptr, as both
    // factories return it.
    if (!clip.upload || clip.upload->owner.lock().get() != this) {
        clip.upload = std::make_shared<AudioClip::Upload>();
        clip.upload->owner = weak_from_this();
        alGenBuffers(1, &clip.upload->buffer);
        FillBuffer(clip.upload->buffer, clip.Samples(), clip.Rate());
    }
    return clip.upload->buffer;
}

// ---- Streams: OpenAL plays queues of short buffers, which a thread keeps filled however long a frame takes ------------

void Mixer::StartStream(Voice voice, const std::shared_ptr<AudioClip>& clip)
{
    Stream stream{voice, clip, std::vector<unsigned>(StreamBlocks)};
    alGenBuffers(StreamBlocks, stream.idle.data());
    {
        // The lock must end before FeedStreams, which takes the same mutex; holding it on would
        // deadlock.
        const std::scoped_lock lock(streamGate);
        streams.push_back(std::move(stream));
    }
    // Queues the first blocks before Start plays the source, which would stop at once with an
    // empty queue.
    FeedStreams();
    // One thread feeds all streams and starts with the first. A mixer on request has none, because
    // Mix feeds them in step with the samples it renders.
    if (!device->render && !feeder.joinable())
        feeder = std::jthread([this](std::stop_token stop) {
            while (!stop.stop_requested()) {
                FeedStreams();
                std::this_thread::sleep_for(std::chrono::duration<float>(StreamBlockSeconds / 4));
            }
        });
}

void Mixer::FeedStreams()
{
    const std::scoped_lock lock(streamGate);
    for (Stream& stream : streams) {
        ALint played = 0;
        // Blocks that have been played come back to `idle`, are refilled and join the end of the
        // queue. A new stream begins with all its buffers idle, so its first pass fills the lot.
        alGetSourcei(stream.voice, AL_BUFFERS_PROCESSED, &played);
        const size_t idleBefore = stream.idle.size();
        stream.idle.resize(idleBefore + static_cast<size_t>(played));
        alSourceUnqueueBuffers(stream.voice, played, stream.idle.data() + idleBefore);

        std::vector<float> samples(static_cast<size_t>(stream.clip->Rate() * StreamBlockSeconds));
        for (; !stream.idle.empty(); stream.idle.pop_back()) {
            // Cleared for each block, so that whatever `fill` leaves unwritten is silence and not
            // the block before.
            std::ranges::fill(samples, 0.0f);
            stream.clip->fill(samples);
            FillBuffer(stream.idle.back(), samples, stream.clip->Rate());
            alSourceQueueBuffers(stream.voice, 1, &stream.idle.back());
        }
        ALint state = 0;
        alGetSourcei(stream.voice, AL_SOURCE_STATE, &state);
        // A new source is in the initial state, not stopped, so its first play is left to Start.
        if (state == AL_STOPPED) // it had run dry
            alSourcePlay(stream.voice);
    }
}

} // namespace Engine
