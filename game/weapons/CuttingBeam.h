#pragma once
#include "engine/audio/Sound.h"
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/common/Korvane.h"
#include "game/fx/BeamVisual.h"

namespace Korvane::Weapons {

/// The beam that bores into what the pilot looks at: the longer it is held, the deeper.
class CuttingBeam : public Component {
public:
    float beamRange = 18, beamBoreDepth = 4;
    float beamBoreSpeed = 18; ///< metres a second that the bore gains in depth
    float beamCutRadius = 0.65f;
    float beamTick = 0.04f; ///< seconds between two cuts
    int beamDebrisPerTick = 4;
    float beamCoreWidth = 0.065f, beamGlowWidth = 0.24f;

    static CuttingBeam& Create(SceneObject& parent);

    /// One frame of cutting along the pilot's view; answers with where the beam ends. With the cutter upgrade it reaches
    /// farther, deeper and wider.
    Vec3 Hold(Vec3 muzzle, const Camera::Ray& view, bool upgraded, Vec3 shooter);
    void Release();

protected:
    void Created() override;

private:
    struct Power {
        float reach, depth, tick, radius;
    };
    Power PowerOf(bool upgraded) const;
    void Bore(Vec3 muzzle, const Camera::Ray& view, const Power& power, bool touches, Vec3 shooter);
    void Show(Vec3 muzzle, Vec3 end, const Camera::Ray& view, bool touches);

    Ref<FX::BeamVisual> visual;
    Ref<PointLight> impact;
    Ref<AudioSource> hum;
    float beamWarm = 0;         ///< 0..1; 0: off
    float beamBoreProgress = 0; ///< metres of solid it may go through by now
    float nextTick = 0;
    bool hasBoreEnd = false; ///< it has cut since it was switched on
    Vec3 lastBoreEnd{0};
};

} // namespace Korvane::Weapons
