#pragma once
#include "engine/audio/Sound.h"
#include "game/audio/SoundId.h"
#include "game/common/Korvane.h"

namespace Korvane::Audio {

/// The load that the sound of the craft's engines follows. The flight controller on the same object answers.
class EngineLoad {
public:
    virtual bool ControlsEnabled() const = 0;
    virtual Vec3 ThrustInput() const = 0; ///< in the craft's axes; z is forward
    virtual bool Boosting() const = 0;    ///< the afterburner is asked for

protected:
    ~EngineLoad() = default;
};

/// The craft's engines as its pilot hears them: two loops whose loudness and pitch follow the thrust, and a kick when
/// the afterburner lights.
class ShipEngineAudio : public Component {
public:
    // Levels are shares of the sound's own volume.
    float idleLevel = 0.12f, afterburnerLevel = 1;
    float idlePitch = 0.8f, thrustPitch = 1, afterburnerPitch = 1.22f;
    float response = 4; ///< how fast levels follow, a second; pitches follow half as fast

private:
    void Created() override;
    void Update() override;

    AudioSource& MakeLoop(std::string name);
    void Drive(AudioSource& loop, SoundId id, float level, float pitch) const;

    Ref<AudioSource> thrust, retro;
    bool wasBoosting = false;
};

} // namespace Korvane::Audio
