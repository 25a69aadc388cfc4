/*
 * Finds what a world can no longer hold up and lets it come off. A check runs at once or leaves a
 * flag that Update serves later, and both ways lead to ResolveConnectivity. That asks the search
 * for loose pieces, detaches them and reports a broken core. The chunks' reshaped flags carry the
 * changes to the search and are cleared as they are read.
 */
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

void VoxelWorld::CheckSupport(bool now)
{
    if (!IsInitialized())
        return;
    connectivityPending = !now;
    if (now)
        ResolveConnectivity({});
}

/// One world a frame, and only near the camera: nobody sees what hangs in the air far away.
void VoxelWorld::ResolveDeferredConnectivity()
{
    if (!connectivityPending || lastDeferredResolveFrame == Time::Frame())
        return;
    const Camera* camera = Camera::Main();
    // A world out of reach keeps its flag, so its check waits until the camera comes near. Without
    // a camera the check isn't held back.
    if (camera && !AlwaysResolveConnectivity && !SphereTouchesBounds(camera->Pose().Position(), ConnectivityResolveDistance))
        return;
    lastDeferredResolveFrame = Time::Frame();
    ResolveConnectivity({});
    DestroyIfEmpty();
}

VoxelConnectivity& VoxelWorld::Search()
{
    if (!search)
        search = std::make_unique<VoxelConnectivity>(Dims);
    return *search;
}

// Reading clears the flags, so a second call with no change in between gives an empty list.
// Whoever takes the list has to pass it on to the search.
std::vector<int> VoxelWorld::TakeReshapedChunks()
{
    std::vector<int> found;
    for (size_t i = 0; i < chunks.size(); ++i)
        if (std::exchange(chunks[i].reshaped, false))
            found.push_back(static_cast<int>(i));
    return found;
}

VoxelConnectivity::Answer VoxelWorld::FindLoose()
{
    const VoxelConnectivity::Rule rule{
        .mode = connectivity,
        .extraCore = ExtraCoreType == VoxelType::Air ? VoxelType::RobotCore : ExtraCoreType,
        .coreBreakAt = CoreBreakAt,
        .axis = SpanAxis,
        .low = spanLow,
        .high = spanHigh,
        .stub = spanStub,
        .snap = spanSnap,
    };
    return Search().Find(voxels.FlatArray(), TakeReshapedChunks(), rule);
}

void VoxelWorld::ResolveConnectivity(const CarveRules& rules)
{
    if (!IsInitialized())
        return;
    connectivityPending = false;
    VoxelConnectivity::Answer found = FindLoose();
    if (found.coreBroken && HoldWhenBroken)
        return RaiseCoreDestroyed();
    if (!found.loose.empty())
        EnsureCanMutate();
    if (found.coreBroken && BreaksApart && !coreDestroyedRaised) {
        BurstOpen();
        // The burst has taken out more cells, so the first answer no longer fits the grid.
        found = FindLoose();
    }
    if (!found.loose.empty())
        Detach(found.loose, rules.cold);
    if (found.coreBroken)
        RaiseCoreDestroyed(); // whoever hears it may free this world
    else if (found.loose.empty())
        return;
    RelightAround();
}

} // namespace Korvane::Voxels
