#pragma once
#include "game/campaign/FloatingPickup.h"
#include "game/run/RunRecords.h"

namespace Korvane::Gameplay {

/// A mote of energy, as fallen enemies leave it: mends shield and hull and holds a missile.
class ShieldSpark : public FloatingPickup {
public:
    static constexpr Color Energy{0.25f, 1, 0.85f, 1};

    float shieldAmount = 30, hullAmount = 15;
    float attractRange = 7, collectRange = 1.3f;

    static ShieldSpark& Spawn(Vec3 position);
    static ShieldSpark& Drop(Vec3 position); ///< an active run remembers it
    static ShieldSpark& Restore(SceneObject& parent, const std::shared_ptr<SparkRecord>& record);
    static ShieldSpark& SpawnCache(SceneObject* parent, Vec3 position, float shield = 45);
    /// Unseen until it is that old; it can be taken all the same.
    void HideFor(float seconds);

protected:
    void Update() override;

private:
    void Collect();

    Ref<SceneObject> visual;
    float hiddenFor = 0;
    std::shared_ptr<SparkRecord> record;
};

} // namespace Korvane::Gameplay
