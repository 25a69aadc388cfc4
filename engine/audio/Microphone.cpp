/*
 * Records 16-bit mono from the default capture device through OpenAL and hands it on as floats.
 * The constructor opens and starts the device or throws, and each Read drains what has gathered
 * since the one before.
 */
#include "engine/audio/Microphone.h"

#include "engine/audio/QuietErrors.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include <cstdint>
#include <stdexcept>

namespace Engine {

struct Microphone::Device {
    ALCdevice* capture;
    ~Device()
    {
        alcCaptureStop(capture);
        alcCaptureCloseDevice(capture);
    }
};

namespace {

std::string NameOf(ALCenum device)
{
    const ALCchar* name = alcGetString(nullptr, device);
    return name ? name : "";
}

/// Where there is no microphone, a sound server offers to record what the machine plays, as "Monitor of ...". A pilot who talks
/// through that would send all others their own voices back.
bool IsEcho(const std::string& microphone)
{
    // "Monitor of Speakers" ends with the output's name "Speakers" and is refused. An equal name
    // passes, since a headset may use one name for both directions.
    const std::string output = NameOf(ALC_DEFAULT_ALL_DEVICES_SPECIFIER);
    return !output.empty() && microphone.size() > output.size() && microphone.ends_with(output);
}

} // namespace

Microphone::Microphone(int rate)
{
    const QuietErrors quiet;
    const std::string name = NameOf(ALC_CAPTURE_DEFAULT_DEVICE_SPECIFIER);
    if (name.empty() || IsEcho(name))
        throw std::runtime_error("NO MICROPHONE FOUND");
    // The last argument is the buffer's size in samples, here one second. Read must come more
    // often than that, or sound is lost.
    ALCdevice* capture = alcCaptureOpenDevice(name.c_str(), static_cast<ALCuint>(rate), AL_FORMAT_MONO16, rate);
    if (!capture)
        throw std::runtime_error("THE MICROPHONE DID NOT START");
    device.reset(new Device{capture});
    alcCaptureStart(capture);
}

// Defined here because the unique_ptr needs the complete Device to delete it.
Microphone::~Microphone() = default;
Microphone::Microphone(Microphone&&) noexcept = default;

bool Microphone::IsGone() const
{
    // Starts as connected, so a driver that doesn't know the query and leaves the value alone
    // doesn't count as unplugged.
    ALCint connected = 1;
    alcGetIntegerv(device->capture, ALC_CONNECTED, 1, &connected);
    return !connected;
}

void Microphone::Read(std::vector<float>& into)
{
    ALCint count = 0;
    alcGetIntegerv(device->capture, ALC_CAPTURE_SAMPLES, 1, &count);
    std::vector<int16_t> heard(static_cast<size_t>(count));
    if (count > 0)
        alcCaptureSamples(device->capture, heard.data(), count);
    // −32768 becomes −1 and 16384 becomes 0.5; the largest sample stays just below 1.
    for (const int16_t sample : heard)
        into.push_back(static_cast<float>(sample) / 32768);
}

} // namespace Engine
