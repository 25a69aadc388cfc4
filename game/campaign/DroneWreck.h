#pragma once
#include "engine/core/Listed.h"
#include "game/campaign/FloatingPickup.h"
#include "game/run/RunRecords.h"

namespace Korvane::Gameplay {

class ScanTarget;

/// The burnt-out hull of one of the pilot's drones, where it went down. Flying close to it gives its weapons back.
class DroneWreck : public Listed<DroneWreck, FloatingPickup> {
public:
    static constexpr Color Beacon{1, 0.66f, 0.2f, 1};
    static constexpr float Radius = 1, CollectRange = 3.4f;

    static DroneWreck& Spawn(SceneObject& parent, const std::shared_ptr<WreckRecord>& record, Vec3 position);
    static DroneWreck* Nearest(Vec3 from);

protected:
    void Update() override;

private:
    void Collect();

    std::shared_ptr<WreckRecord> record;
    Ref<SceneObject> hull;
    Ref<ScanTarget> scan;
};

} // namespace Korvane::Gameplay
