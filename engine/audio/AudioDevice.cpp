#include "engine/audio/AudioDevice.h"

#include "engine/audio/Soundscape.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"

#include <future>

namespace Engine::AudioDevice {
namespace {

std::vector<float> heard;
double due = 0; ///< samples that a headless mixer still owes
bool recording = false;

bool lost = false;                           ///< the sound card in use was unplugged
std::future<std::shared_ptr<Mixer>> opening; ///< the mixer that will replace it
double nextTry = 0;                          ///< real seconds

/// Reconnects when a headset is unplugged or the sound server restarts. Until then the game goes on silently.
void KeepHearing(Soundscape& scape)
{
    constexpr double Pause = 1; // seconds between two attempts, which run on another thread because they are slow
    if (scape.mixer && scape.mixer->IsGone()) {
        scape.FallSilent();
        lost = true;
        Log::Warning("The sound card is gone.");
    }
    if (!lost)
        return;
    if (!opening.valid() && Time::Real() >= nextTry)
        opening = std::async(std::launch::async, Mixer::OnCard);
    if (!opening.valid() || opening.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return;
    scape.mixer = opening.get();
    lost = !scape.mixer;
    nextTry = Time::Real() + Pause;
}

} // namespace

void Open(bool headless)
{
    Soundscape& scape = Soundscape::The();
    scape.paused = false;
    scape.volume = 1;
    scape.mixer = headless ? nullptr : Mixer::OnCard();
    if (!headless && !scape.mixer)
        Log::Warning("No sound card: the game plays in silence.");
}

void Update()
{
    Soundscape& scape = Soundscape::The();
    KeepHearing(scape);
    scape.Update(Time::UnscaledDelta());
    if (!recording)
        return;
    due += Time::UnscaledDelta() * Mixer::Rate;
    scape.mixer->Mix(static_cast<int>(due), heard);
    due -= std::floor(due);
}

void Close()
{
    opening = {};
    Soundscape::The().mixer = nullptr;
    recording = lost = false;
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
