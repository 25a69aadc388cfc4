#pragma once
#include "engine/audio/Microphone.h"
#include "engine/audio/Sound.h"
#include "engine/core/Component.h"
#include "game/match/Messages.h"
#include "game/net/Adpcm.h"

#include <future>
#include <map>
#include <mutex>
#include <optional>
#include <string>

namespace Korvane::Net {

/// Voice chat: V speaks to the team, B to all, F10 keeps the microphone open. The host passes voices on to the pilots who may
/// hear them.
class VoiceChat : public Component {
public:
    static constexpr int Rate = 16000, FrameSamples = 640;

    bool OpenMic = false, TestTone = false; ///< `TestTone`: a tone in place of the microphone
    std::string Problem;                    ///< why nobody hears this pilot; empty when all is well
    int PacketsSent = 0, PacketsHeard = 0;

    bool Speaking(uint8_t slot) const;
    bool Talking() const;
    void Receive(uint8_t from, const Voice& said, std::span<const std::byte> whole);
    void Shut(); ///< the room was left

protected:
    void Update() override;
    void Destroyed() override { Shut(); }

private:
    /// Another pilot's voice. The sound's own thread takes from the ring what the game puts in.
    struct Speaker {
        Ref<SceneObject> object;
        double lastHeard = -10;
        uint16_t lastSeq = 0;
        bool any = false;

        std::mutex gate; ///< of all below
        std::vector<float> ring = std::vector<float>(2 * Rate);
        size_t read = 0, held = 0;
        bool playing = false;

        void Push(std::span<const float> samples);
        void Fill(std::span<float> into);
    };

    void OpenMicrophone();
    void Pump(bool toAll);
    void SendTone();
    void Emit(std::span<const float> frame, bool toAll);
    void Relay(uint8_t from, bool toAll, std::span<const std::byte> whole);
    Speaker& SpeakerOf(uint8_t slot);

    std::future<Microphone> opening;
    std::optional<Microphone> mic;
    std::vector<float> waiting; ///< recorded, not sent yet
    Adpcm::State coder;
    uint16_t sequence = 0;
    double lastSent = -10, lastLoud = -10, nextTone = 0, tonePhase = 0;
    std::map<uint8_t, std::shared_ptr<Speaker>> speakers; ///< shared with the clips that play them
};

} // namespace Korvane::Net
