#pragma once
#include "engine/core/Event.h"
#include "engine/core/Listed.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <functional>
#include <string>
#include <vector>

namespace Engine {
class Light;
class MeshRenderer;
} // namespace Engine

namespace Korvane::Gameplay {

class PlayerVitals;
class ScanTarget;

inline bool UnlockAllDoorsForTesting = false; ///< for testing: gates that open in the course of the campaign are open

/// Where a gate leads, and for whom it opens.
struct Gateway {
    static constexpr float RingRadius = 3.2f; ///< metres

    std::string sceneName; ///< empty: leads nowhere
    std::string targetSpawnId;
    int targetSector = 0;                   ///< 0: the same one
    std::function<void()> onCustomTraverse; ///< instead of the level
    std::string label;
    std::string lockedLabel;               ///< instead of the number of shards
    int shardsRequired = 0;                ///< without a condition of its own
    std::function<bool()> unlockCondition; ///< instead of the shards
    bool isReturnGate = false;             ///< back to where the pilot came from: shut until they have moved away
    float arrivalGrace = 3.5f;             ///< seconds that a return gate stays shut
    bool noReturn = false;                 ///< all that is left in this level is lost
    bool oneWay = false;                   ///< dead for the rest of the sector once flown
    std::string gateId;
    bool permanentlyDeactivated = false;
    float radius = RingRadius; ///< within which a craft is carried off; the ring itself keeps its size
};

/// A ring of light that carries a craft into another level when it flies through, nose first.
class SectorGate : public Listed<SectorGate>, public Gateway {
public:
    static constexpr Color Locked{1, 0.08f, 0.05f, 1}, Open{0.18f, 0.88f, 1, 1}, DeactivatedColor{0.18f, 0.2f, 0.24f, 1};
    static constexpr auto& Active = All;

    static SectorGate& Create(SceneObject& parent, Vec3 position, Vec3 facing, Gateway way);

    bool IsDeactivated() const;
    bool IsOpen() const;
    bool LeavesWreckBehind() const;
    bool Contains(Vec3 point) const;
    /// Call it every step: true when a craft came in from outside since the last call, nose first along the axis.
    bool FlewIn(Vec3 position, Vec3 velocity, Vec3 nose);
    void Traverse(); ///< what happens then, if it is open

protected:
    void Started() override;
    void FixedUpdate() override;
    void Update() override;

private:
    void Apply(Color color, float emissive, float light);
    void Tell(bool open);
    void Glow(bool open);

    Ref<SceneObject> ring;
    Ref<Light> glow;
    Ref<ScanTarget> scan;
    Ref<PlayerVitals> vitals;
    std::vector<Ref<MeshRenderer>> segments;
    bool wasOpen = false, loading = false, clearedSpawnProximity = false, wasOutside = false;
    float spawnTime = 0;
};

} // namespace Korvane::Gameplay
