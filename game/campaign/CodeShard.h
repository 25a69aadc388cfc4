#pragma once
#include "engine/core/Event.h"
#include "engine/core/Listed.h"
#include "game/campaign/FloatingPickup.h"

#include <string>

namespace Korvane::Gameplay {

class ScanTarget;

/// A part of the kill code that opens gates and locks. Taking one also mends the hull. How many there are and were taken
/// stands in `ShardCount`.
class CodeShard : public Listed<CodeShard, FloatingPickup> {
public:
    static constexpr Color Violet{0.2f, 0.88f, 1, 1}, Gold{1, 0.72f, 0.3f, 1};

    static constexpr auto& Active = All;
    static inline float LastCollectTime = -100; ///< game time
    static inline Event<CodeShard&> Picked;

    float attractRange = 9, collectRange = 1.6f, hullRestore = 45;

    /// None when the run has this one already; the level's total counts it all the same.
    static CodeShard* Spawn(SceneObject& parent, Vec3 position);
    static void ForgetLevel(const std::string& scene); ///< it is built anew: only what was taken from it still counts
    static void ResetCounts();

protected:
    void Update() override;

private:
    void Collect();

    Ref<SceneObject> core, halo;
    Ref<ScanTarget> scan;
    std::string shardId;
};

} // namespace Korvane::Gameplay
