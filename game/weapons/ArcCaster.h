#pragma once
#include "engine/audio/Sound.h"
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/render/Light.h"
#include "game/common/Korvane.h"

#include <span>
#include <vector>

namespace Engine {
class LineRenderer;
}
namespace Korvane::Gameplay {
class VoxelDroneAI;
}

namespace Korvane::Weapons {

/// The lightning gun: while it is held, an arc leaps to the drone nearest the aim and on to others close by, and eats into each.
/// With none in reach it crackles in the air.
class ArcCaster : public Component {
public:
    static constexpr float Range = 16, JumpRange = 9; ///< metres to a drone's surface: the first one, each further one
    static constexpr float AimCone = 32;              ///< degrees off the aim
    static constexpr float TickSeconds = 0.12f;       ///< between two strikes
    static constexpr float ZapRadius = 0.36f;
    static constexpr int MaxTargets = 3;

    using Chain = std::vector<Ref<Gameplay::VoxelDroneAI>>;

    static ArcCaster& Create(SceneObject& parent);
    void Hold(Vec3 muzzle, Vec3 aim, Vec3 aimPoint, Vec3 shooter); ///< every frame while it fires
    void Release();

    /// The drones that an arc reaches, in the order of its leaps.
    static void FindChain(Vec3 origin, Vec3 aim, Chain& result);

    // Another pilot's arc: each of its messages shows it for a moment.
    void ShowRemote(Vec3 muzzle, std::span<const Vec3> targets);
    void HideWhenStale();

private:
    void Hum();
    void Strike(Vec3 muzzle, Vec3 aim, Vec3 aimPoint, Vec3 shooter);
    void Reshape(Vec3 muzzle, Vec3 aim, Vec3 aimPoint);
    Vec3 Crackle(Vec3 muzzle, Vec3 aim, Vec3 aimPoint);
    void Draw(Vec3 muzzle, std::span<const Vec3> targets);
    void Hide();

    Chain chain;
    std::vector<Vec3> stops, ends; ///< of the arc as it is drawn; as the match is told
    Vec3 leap{0};                  ///< how far a free arc strays
    Ref<LineRenderer> line;
    Ref<PointLight> tip;
    Ref<AudioSource> hum;
    float nextLeap = 0, nextTick = 0, nextShape = 0;
    float hideAt = 0; ///< of another pilot's arc; 0: not shown
};

} // namespace Korvane::Weapons
