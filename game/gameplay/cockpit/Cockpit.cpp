#include "game/gameplay/cockpit/NavRadar.h"
#include "game/gameplay/cockpit/SignalLost.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

std::vector<NavRadar::Callout> callouts;

} // namespace

void NavRadar::NotifyDestroyed(const std::string& label, Color col)
{
    if (label.empty())
        return;
    callouts.insert(callouts.begin(), {label, col, Time::Now()});
    if (callouts.size() > MostCallouts)
        callouts.pop_back();
}

const std::vector<NavRadar::Callout>& NavRadar::Callouts()
{
    std::erase_if(callouts, [](const Callout& callout) { return Time::Now() > callout.since + CalloutSeconds; });
    return callouts;
}

void NavRadar::ResetStatics() { callouts.clear(); }

SignalLost* SignalLost::Current() { return FindFirst<SignalLost>(); }

SignalLost& SignalLost::Begin(Vec3 centre)
{
    if (SignalLost* running = Current())
        return *running;
    SceneObject& object = SceneObject::Create("Signal Lost", Voxels::VoxelWorld::FragmentParent.Get()); // ends with its level
    object.Pose().SetPosition(centre);
    auto& lost = object.Add<SignalLost>();
    lost.began = Time::Unscaled();
    return lost;
}

float SignalLost::Age() const { return Time::Unscaled() - began; }

} // namespace Korvane::Gameplay
