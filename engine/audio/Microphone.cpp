#include "engine/audio/Microphone.h"

#include <AL/al.h>
#include <AL/alc.h>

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

Microphone::Microphone(int rate)
{
    const ALCchar* name = alcGetString(nullptr, ALC_CAPTURE_DEFAULT_DEVICE_SPECIFIER);
    if (!name || !*name)
        throw std::runtime_error("NO MICROPHONE FOUND");
    ALCdevice* capture = alcCaptureOpenDevice(name, static_cast<ALCuint>(rate), AL_FORMAT_MONO16, rate);
    if (!capture)
        throw std::runtime_error("THE MICROPHONE DID NOT START");
    device.reset(new Device{capture});
    alcCaptureStart(capture);
}

Microphone::~Microphone() = default;
Microphone::Microphone(Microphone&&) noexcept = default;

void Microphone::Read(std::vector<float>& into)
{
    ALCint count = 0;
    alcGetIntegerv(device->capture, ALC_CAPTURE_SAMPLES, 1, &count);
    std::vector<int16_t> heard(static_cast<size_t>(count));
    if (count > 0)
        alcCaptureSamples(device->capture, heard.data(), count);
    for (const int16_t sample : heard)
        into.push_back(static_cast<float>(sample) / 32768);
}

} // namespace Engine
