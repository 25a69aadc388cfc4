#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/net/HitKind.h"
#include "game/net/NetSession.h"

#include <span>

namespace Korvane::Gameplay {
class VoxelDroneAI;
}
namespace Korvane::Sandbox {
class SandboxBootstrap;
}

namespace Korvane::Net {

class RemotePilot;

/// A match with other pilots. Callers need not ask whether one runs: outside a match every call does nothing and
/// returns 0.
class NetGame : public Component {
public:
    NetSession Session;

    static NetGame* Instance(); ///< none outside a match
    static bool Active() { return Instance() != nullptr; }
    static bool IsCoop() { return Active() && Instance()->Session.IsCoop; }
    static bool IsVersus() { return Active() && !IsCoop(); }
    /// Enemies hear and think on this machine: always, but in a match only on its host.
    static bool RunsEnemies() { return !Active() || Instance()->Session.IsHost; }
    /// Pilots of that side may hurt this machine's.
    static bool Hostile(int /*side*/) { return false; }

    static void BeforeBuild(Sandbox::SandboxBootstrap& boot);
    static void AfterBuild(Sandbox::SandboxBootstrap& boot);

    /// Carves made while one is open reach the other pilots as one batch. They nest.
    class ShotScope {
    public:
        ShotScope() {}
        ~ShotScope() {}
        ShotScope(const ShotScope&) = delete;
    };
    [[nodiscard]] static ShotScope LocalShot() { return {}; }

    static void SendBolt(Vec3 muzzle, Vec3 direction, float craterScale, bool pierces, int level);
    /// Returns the missile's number, by which later messages name it.
    static int SendMissile(int kind, const Gameplay::VoxelDroneAI* target, Vec3 muzzle, Vec3 direction, Vec3 inherit);
    static void SendBoom(int seq, Vec3 point, Vec3 normal, Vec3 direction);
    static void SendSteer(int seq, Vec3 position, Vec3 direction);
    static void SendRail(Vec3 muzzle, Vec3 direction);
    static void SendCut(Vec3 muzzle, Vec3 origin, Vec3 direction, float reach, float bore, float radius, Vec3 end);
    static void SendArc(Vec3 muzzle, std::span<const Vec3> ends);

    static void HitPilot(RemotePilot* pilot, HitKind kind, float amount, Vec3 from);
    static void Sweep(Vec3 a, Vec3 b, float radius, float damage, HitKind kind);
    static void Splash(Vec3 point, Vec3 normal, float radius, float damage, HitKind kind, const RemotePilot* except);
    static void ArcPilots(Vec3 muzzle, Vec3 aim);
    /// The pilot leaves for another level: the others come along.
    static void NotifySectorWarp(const std::string& scene, int sector, const std::string& spawnId, const std::string& gateId,
                                 bool oneWay);
};

} // namespace Korvane::Net
