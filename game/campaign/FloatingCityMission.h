#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

namespace Korvane::Gameplay {

class ExitPortal;
class FloatingCityVirusNode;
class ReactorCore;
class VoxelDroneAI;

/// The chain of tasks in the floating city, on its root. A virus sits in each forest dome: once all are purged, the transmission
/// node on the spire can be shot. That, and the end of the warden in the citadel, unseal the base reactor, whose blast begins the
/// escape.
class FloatingCityMission : public Component {
public:
    std::vector<Ref<FloatingCityVirusNode>> subNodes;
    Ref<ReactorCore> transmissionNode, baseReactorCore;
    Ref<ExitPortal> extractionPortal;
    Ref<VoxelDroneAI> warden;

    static FloatingCityMission* Current(); ///< of the level, or none

    // ---- While the city is built: both cores are sealed under a shield ---------------------------------------------------
    void SetTransmissionNode(ReactorCore& core, SceneObject& shield, SceneObject& guards);
    void SetBaseReactor(ReactorCore& core, SceneObject& shield);
    /// After a death the city stands anew; what the run remembers as done isn't asked for again.
    void CatchUp();
    static bool WasBroken(const std::string& id); ///< by its position id
    static void NoteBroken(const std::string& id);

    // ---- What has happened -----------------------------------------------------------------------------------------------
    void OnSubNodePurged();
    void OnCoreBossDefeated();
    void OnBaseMeltdownBegan();

    int DomeNodesTotal() const { return static_cast<int>(subNodes.size()); }
    int DomeNodesRemaining() const;
    FloatingCityVirusNode* NearestActiveSubNode(Vec3 from) const;
    bool TransmissionUnsealed() const { return !transmission.isSealed; }
    bool BaseReactorUnsealed() const { return !base.isSealed; }
    bool AiRescued = false, BossDefeated = false;

protected:
    void Enabled() override;
    void Disabled() override;

private:
    struct Seal {
        Ref<SceneObject> shield;
        bool isSealed = false;

        void Close(ReactorCore& core, SceneObject& around);
        void Open(const ReactorCore* core);
    };
    void UnsealTransmissionNode();
    void PostSpireGuards();
    void OnTransmissionNodeDestroyed();
    bool IsBaseReactorDue() const;
    void TryUnsealBaseReactor();
    Routine SecondaryBlasts();

    Seal transmission, base;
    Ref<SceneObject> spireGuards;
    std::string nodeId; ///< of the transmission node
};

} // namespace Korvane::Gameplay
