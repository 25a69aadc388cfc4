#include "engine/audio/AudioDevice.h"

#include "engine/audio/Soundscape.h"
#include "engine/core/Time.h"

namespace Engine::AudioDevice {
namespace {

std::vector<float> heard;
double due = 0; ///< samples that a headless mixer still owes
bool recording = false;

} // namespace

void Open(bool headless)
{
    Soundscape& scape = Soundscape::The();
    scape.paused = false;
    scape.volume = 1;
    scape.mixer = headless ? nullptr : Mixer::OnCard();
}

void Update()
{
    Soundscape& scape = Soundscape::The();
    scape.Update(Time::UnscaledDelta());
    if (!recording)
        return;
    due += Time::UnscaledDelta() * Mixer::Rate;
    scape.mixer->Mix(static_cast<int>(due), heard);
    due -= std::floor(due);
}

void Close()
{
    Soundscape::The().mixer = nullptr;
    recording = false;
    heard.clear();
}

std::vector<float> Heard()
{
    Soundscape& scape = Soundscape::The();
    if (!scape.mixer) {
        scape.mixer = Mixer::OnRequest();
        recording = scape.mixer != nullptr;
    }
    return std::exchange(heard, {});
}

} // namespace Engine::AudioDevice
