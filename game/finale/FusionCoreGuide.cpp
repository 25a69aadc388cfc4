#include "game/finale/FusionCoreGuide.h"

#include "engine/core/SceneObject.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/AnchorSocket.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/common/Colors.h"
#include "game/enemies/FusionCoreBoss.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/finale/FusionCoreSever.h"
#include "game/pilot/ScanTarget.h"
#include "game/run/CampaignRunState.h"

namespace Korvane::Gameplay {
namespace {

bool Hangs()
{
    const auto* mission = MissionController::Current();
    const auto* sever = FusionCoreSever::Current.Get();
    return (!mission || mission->CurrentPhase == MissionController::Phase::Breach) &&
           (!sever || sever->CurrentState == FusionCoreSever::State::Attached);
}

/// The nearest one that `counts`, no further than `within`.
template <class T, class F> T* Nearest(const std::vector<Ref<T>>& among, Vec3 from, F&& counts, float within = INFINITY)
{
    T* nearest = nullptr;
    for (const Ref<T>& one : among) {
        if (!one || !counts(*one))
            continue;
        const float distance = glm::distance(one->Pose().Position(), from);
        if (distance < within) {
            nearest = one.Get();
            within = distance;
        }
    }
    return nearest;
}

/// The nearest key. It stays the same until the pilot has it or comes close to another: a pilot who flies round a wall must not
/// be called back on the way.
const AnchorKey* KeyToFetch(Vec3 from)
{
    constexpr float ComesBy = 25; // metres
    static Ref<AnchorKey> chosen;
    const auto isWanted = [](const AnchorKey& key) { return key.IsWanted(); };
    if (auto* near = Nearest(AnchorKey::Active, from, isWanted, ComesBy))
        chosen = near;
    else if (!chosen || !chosen->IsWanted())
        chosen = Nearest(AnchorKey::Active, from, isWanted);
    return chosen.Get();
}

/// While the spire falls, nobody has a task below it.
bool Falls()
{
    const auto* sever = FusionCoreSever::Current.Get();
    return sever && sever->CurrentState == FusionCoreSever::State::Falling;
}

Goal ToHive(const SectorGate& gate) { return {gate.Pose().Position(), "INSECT TUNNELS · FINAL ANCHOR KEY", SectorGate::Open}; }

Goal Next(Vec3 from)
{
    constexpr float ClampsInReach = 60;
    if (auto* mission = Falls() ? MissionController::Current() : nullptr)
        return {mission->WayOut(), "WAY OUT", Colors::Safe};
    const auto* run = CampaignRunState::Instance();
    if (!run || !Hangs())
        return {};
    const bool allLocked = run->anchorSocketsLocked.size() >= AnchorKey::Count;
    // While the arm sets a key, the pilot doesn't hold it: without this, the marker would jump to the next key for a second.
    if (const auto* socket = Nearest(AnchorSocket::All, from, [](const AnchorSocket& one) { return one.TakesKey(); }))
        return {socket->Pose().Position(), "ATTACH ANCHOR KEY", CodeShard::Gold};
    if (!run->anchorKeysHeld.empty()) {
        for (const Ref<FusionCoreBoss>& warden : FusionCoreBoss::Alive)
            if (warden) {
                const auto* brain = warden->Object().Get<VoxelDroneAI>();
                return {brain ? brain->Center() : warden->Pose().Position(), "DEFEAT FUSION CORE WARDEN", Colors::Danger};
            }
        if (const auto* socket = Nearest(AnchorSocket::All, from, [](const AnchorSocket& one) { return !one.Unlocked; }))
            return {socket->Pose().Position(), "ATTACH ANCHOR KEY", CodeShard::Gold};
    }
    const auto stands = [](const AnchorSocket& one) {
        const auto* mark = one.Object().Get<ScanTarget>();
        return one.Unlocked && mark && mark->IsEnabled();
    };
    if (const auto* clamp = Nearest(AnchorSocket::All, from, stands, allLocked ? INFINITY : ClampsInReach))
        return {clamp->Object().Get<ScanTarget>()->Standing(), "SEVER ANCHOR CLAMP", Colors::Safe};
    if (allLocked)
        return {};
    if (const auto* key = KeyToFetch(from))
        return {key->Pose().Position(), key->Label(), CodeShard::Gold};
    for (const Ref<SectorGate>& gate : SectorGate::Active)
        if (gate && gate->sceneName == "CampaignHive" && gate->IsActive() && !gate->IsDeactivated())
            return ToHive(*gate);
    return {};
}

std::vector<Goal> Others()
{
    const auto* run = CampaignRunState::Instance();
    std::vector<Goal> found;
    if (!Hangs() || (run && run->anchorSocketsLocked.size() >= AnchorKey::Count))
        return found;
    for (const Ref<AnchorKey>& key : AnchorKey::Active)
        if (key && key->IsWanted())
            found.push_back({key->Pose().Position(), key->Label(), CodeShard::Gold});
    for (const Ref<SectorGate>& gate : SectorGate::Active)
        if (gate && AnchorKey::LiesBehind(*gate))
            found.push_back(ToHive(*gate));
    return found;
}

Goal NextClamp(Vec3 from)
{
    const auto* sever = FusionCoreSever::Current.Get();
    const auto stands = [](const ScanTarget& clamp) { return clamp.IsEnabled(); };
    const bool isTask = sever && MissionController::Current() && Hangs();
    const auto* clamp = isTask ? Nearest(sever->Clamps(), from, stands) : nullptr;
    return clamp ? Goal{clamp->Standing(), "SEVER ANCHOR CLAMP", Colors::Safe} : Goal{};
}

} // namespace

const Guide FusionCoreGuide{.next = Next, .others = Others, .waySpacing = Guide::InRock};
const Guide VaultGuide{.next = NextClamp, .waySpacing = Guide::InRock};

} // namespace Korvane::Gameplay
