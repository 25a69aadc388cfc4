#pragma once
#include "engine/core/SceneObject.h"
#include "engine/physics/Collider.h"
#include "game/common/Korvane.h"

#include <memory>
#include <vector>

namespace Engine {
class Material;
}

namespace Korvane::Flight {

class Flare;

/// Throws flares to light dark halls. A handful exist; when all burn, the oldest is taken back.
class FlareLauncher : public Component {
public:
    int maxFlares = 10;
    float launchSpeed = 24; ///< metres a second, on top of the craft's own
    float lifetime = 30;
    float cooldown = 0.35f;
    Color color{1, 0.78f, 0.5f, 1};
    float lightIntensity = 9, lightRange = 14;
    Ref<Collider> ownerCollider; ///< flares pass through it

    /// Throws one along the node's forward, unless the last one left just now.
    void Launch(const Transform& from, Vec3 inheritVelocity);
    float ReadyFraction() const; ///< 1: the next one can go
    int ActiveCount() const;
    void ClearAll();

protected:
    void Destroyed() override;

private:
    Flare* Choose();
    Flare& Create();
    static Vec3 SpawnPoint(const Transform& from);

    std::vector<Ref<Flare>> pool;
    Ref<SceneObject> root;
    std::shared_ptr<Material> glowMat;
    float nextLaunch = 0; ///< game time
};

} // namespace Korvane::Flight
