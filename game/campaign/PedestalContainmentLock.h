#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <span>
#include <string>
#include <vector>

namespace Engine {
class PointLight;
}
namespace Korvane::Facility {
class AlarmLamps;
}

namespace Korvane::Gameplay {

class CagedKey;
class ScanTarget;

/// Cages a key until the pilot has shot all the energy pedestals that feed the cage. The run remembers an open one.
class PedestalContainmentLock : public Component {
public:
    /// None without pedestals, or when the run has opened it before. A pedestal stands on each floor point.
    static PedestalContainmentLock* Create(SceneObject& content, const std::string& lockId, CagedKey& key,
                                           std::span<const Vec3> pedestalFloors, const Facility::AlarmLamps* lamps);

protected:
    void Update() override;

private:
    struct Tether {
        Ref<SceneObject> beam;
        Ref<ScanTarget> scan;
        bool broken = false;
    };

    void BuildCage();
    void AddPedestal(SceneObject& content, Vec3 floor, const Facility::AlarmLamps* lamps);
    void OnPedestalDestroyed(size_t index, Vec3 blast);
    void Open();
    int CountLive() const;

    std::string lockId;
    Ref<CagedKey> key;
    Ref<SceneObject> cageRoot;
    Ref<PointLight> shieldLight;
    std::vector<Tether> tethers;
    float age = 0;
};

} // namespace Korvane::Gameplay
