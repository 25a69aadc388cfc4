#pragma once
#include "engine/core/Component.h"
#include "engine/jobs/Jobs.h"
#include "game/voxels/VoxelLightJobs.h"

#include <map>
#include <memory>
#include <span>
#include <vector>

namespace Engine {
class Texture;
}

namespace Korvane::Voxels {

class VoxelWorld;

/// The light that glowing cells throw into a level, on a coarse grid over all its standing worlds, read by every
/// shader. Baked once when the level stands; where cells change, it is relit in the background.
///
/// One volume is active at a time; without one, all static functions do nothing.
class VoxelLightVolume : public Component {
public:
    static constexpr int InitialPropagateSteps = 10; ///< cells that light gets from its lamp
    static constexpr int LivePropagateSteps = 6;     ///< and that it gets through a fresh hole
    static constexpr int MaxGridCells = 280'000;     ///< cells grow up to 4 m before there are more
    static constexpr float RelightSeconds = 0.22f;

    /// Bakes the light of a finished level. None when it has no standing world.
    static VoxelLightVolume* BuildForRoot(SceneObject& root);
    static VoxelLightVolume* Active() { return active.Get(); }
    static void ResetStatics();

    /// Cells changed here: light it anew soon. Where no lamp went out, a nearer `reach` will do: so many cells around the
    /// change are relit with it.
    static void InvalidateWorldRegion(Vec3 centre, float radius, int reach = InitialPropagateSteps);
    static void InvalidateWorldBounds(const Bounds& bounds, int reach = InitialPropagateSteps);
    /// Finishes the work that reads this world's cells, since they are about to change.
    static void EnsureCanMutate(const VoxelWorld& world)
    {
        if (stampRunning)
            FinishStampOf(world);
    }
    /// Whether cells of this material light their surroundings.
    static bool IsGiEmitter(VoxelType type);
    /// Light by material; w is 1 for what emits.
    static std::vector<Vec4> BuildGiPalette(std::span<const VoxelPaletteEntry> materials, bool backupPower = false);

    void Release();
    void RebuildDirtyNow();
    Color SampleWorldLight(Vec3 worldPos);
    float CellSize() const { return grid.cellSize; }
    Int3 GridDims() const { return grid.dims; }
    bool HasPendingWork() const { return !changes.empty() || jobRunning; }

protected:
    void LateUpdate() override;
    void Disabled() override;
    void Destroyed() override { Release(); }

private:
    using Worlds = std::vector<Ref<VoxelWorld>>;
    /// Cells whose light must be computed anew: those that changed, and those around them that light from there reaches, or
    /// reached: else the glow of a lamp that is gone would stay on the walls farther off.
    struct Change {
        Int3 min{0}, max{0};
        int reach = 0;

        int Cells() const
        {
            const Int3 size = max - min + 1;
            return size.x * size.y * size.z;
        }
    };
    static Worlds CollectStaticWorlds();
    static Bounds Built(VoxelWorld& world); ///< where it stood when it was built
    static void FinishStampOf(const VoxelWorld& world);

    const std::vector<Vec4>& GiPaletteOf(const VoxelWorld& world);
    void InitializeGrid(const Bounds& all, const Worlds& worlds);
    void MarkDirtyBounds(const Bounds& bounds, int reach);
    /// The whole chain over a box of cells: clear, stamp every world, seeds, steps of light, texels.
    Job ScheduleBoxJobs(LightBox box, const Worlds& worlds, int propagateSteps, bool track, Jobs::Priority priority);
    Job RelightNext(bool track, Jobs::Priority priority);
    void FinishRunning();
    void Upload();

    LightGrid grid;
    std::vector<Vec4> giPalette, giBackup, giNoCore;
    std::map<const VoxelPaletteEntry*, std::vector<Vec4>> giOwn; ///< of worlds whose materials look their own way
    std::shared_ptr<Texture> texture;
    bool initialized = false, jobRunning = false, uploadPending = false;
    std::vector<Change> changes; ///< oldest first
    float nextUpdateAt = 0;
    Job activeJob, activeStampJob;
    std::vector<const VoxelWorld*> activeWorlds; ///< compared only, never followed

    static Ref<VoxelLightVolume> active;
    static bool stampRunning; ///< the active volume's jobs may be reading cells
};

} // namespace Korvane::Voxels
