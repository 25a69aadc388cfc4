#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/levels/LevelTable.h"

#include <string>

namespace Korvane::Gameplay {
class CampaignRunState;
}

namespace Korvane::Sandbox {

/// The entry point of every level: finds the craft, has the one builder of its layout build the level under one root,
/// places the pilot, and from then on watches for the level's end, restarts and warps. Entering and building are in
/// SandboxBootstrap.cpp, the rest in SandboxBootstrapRun.cpp.
class SandboxBootstrap : public Component {
public:
    using Layout = Levels::Layout;
    static inline Event<SandboxBootstrap&> Building, Built; ///< right before, when `order` may still be changed, and after

    Layout layout = Layout::BlastSandbox;
    LevelOrder order; ///< what was built last; its seed and vault variant hold when that is built again

    bool IsCampaign() const { return Kind().isCampaign; }
    bool IsFacility() const { return Kind().setting == Levels::Setting::Facility; }
    bool IsFusionRoom() const { return Kind().setting == Levels::Setting::FusionRoom; }
    SceneObject* Root() const { return root.Get(); }
    int Seed() const { return order.seed; }
    /// By this name the run keeps what belongs to one scene.
    static const std::string& SceneName();

    void EnterLevel();
    void Build(); ///< from the next seed where one gives no level
    void Clear();
    void Rebuild();

    static SceneObject* FindPlayer(); ///< the craft, else the main camera, else none
    void MovePlayer(Vec3 pos, Quat rot);

    static bool PadAgainAllowed(float overlayAge, bool signalLost, float lostAge);
    void RestartLevel(int newSeed, bool isMission);
    void ResetPlayerSystems();
    void ReturnPlayerIfNeeded(bool force);
    bool GoToCpuRoom(); ///< in sight of the reactor core; false when no such place is open
    void WarpToCpuRoom();
    static void ResetStatics();

protected:
    void Started() override;
    void Update() override;

private:
    const Levels::Level& Kind() const { return Levels::LevelOf(layout); }
    void BuildOrdered();
    void TakeOrder();
    void CutScars();
    void PlacePlayer(Gameplay::CampaignRunState& run, std::string_view spawnId);
    void WakeAtCheckpoint(Gameplay::CampaignRunState& run);
    void Arrive(std::string_view spawnId);
    void ArriveAtEntrance();

    struct Keys {
        bool f5 = false, r = false, confirm = false, shift = false;
    };
    bool WatchForEnd(bool& lost); ///< true while the end overlay shows
    bool TestKeys();              ///< true when one was pressed
    void ShowNextVault();
    void WarpToFusionCore();
    void WarpToHub();
    void Act(const Keys& keys, bool overlay, bool lost);
    void ActInCampaign(const Keys& keys, bool overlay, bool lost);
    void AskForNewCampaign();
    void Restart(int newSeed, bool isMission);

    Ref<SceneObject> root, player;
    Vec3 spawnPos{0}, entrance{0};
    Quat spawnRot{1, 0, 0, 0};
    static constexpr float Never = -1000;
    float overlaySince = -1, askedAt = Never; ///< unscaled; `askedAt`: whether a new campaign is meant
    static bool cpuRoomWanted;                ///< by a warp into the facility, for its next entry
};

} // namespace Korvane::Sandbox
