#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Sandbox {

/// Wakes the regions of a large level near a viewer and puts distant ones to sleep. A region's content can be made as
/// late as its first waking.
class SectorManager : public Component {
public:
    static constexpr float TickSeconds = 0.15f;
    static constexpr float SleepHysteresis = 10; ///< metres past the margin before a sector sleeps: no flicker at its edge
    static constexpr float LeastMargin = 6;

    using Populate = std::function<void(SceneObject& contentRoot)>;

    struct Sector {
        std::string name;
        Bounds bounds;
        float wakeMargin = 28; ///< a viewer this near wakes it
        Ref<SceneObject> contentRoot;
        Populate populate;
        Ref<Voxels::VoxelWorld> culledWorld; ///< shared shell of the region, drawn only while the sector is awake
        bool populated = false, awake = true;

        void SetPopulate(Populate fn);
    };

    /// Further viewers that keep sectors awake; outlives levels.
    static std::vector<Ref<SceneObject>> ExtraViewers;

    static SectorManager& Attach(SceneObject& root);
    Sector& Register(std::string name, const Bounds& bounds, float wakeMargin = 28, Populate populate = {},
                     Voxels::VoxelWorld* cullWorldRenderers = nullptr);

    int SectorCount() const { return static_cast<int>(sectors.size()); }
    const std::vector<std::unique_ptr<Sector>>& Sectors() const { return sectors; }
    void WakeAllNow();
    void WakeSector(Sector* sector);
    /// At once and without hysteresis, after the pilot was moved.
    void RefreshNow(Vec3 viewerPos);

protected:
    void Update() override;

private:
    bool EnsurePopulated(Sector& sector);
    void SetAwake(Sector& sector, bool on);

    std::vector<std::unique_ptr<Sector>> sectors; ///< others keep pointers to them
    float nextTick = 0;
};

} // namespace Korvane::Sandbox
