#include "game/net/NetGame.h"
#include "game/net/NetRules.h"
#include "game/pilot/Arsenal.h"
#include "game/weapons/WeaponProfiles.h"

namespace Korvane::Net {

NetGame* NetGame::Instance() { return nullptr; } // nobody can join a match yet

void NetGame::BeforeBuild(Sandbox::SandboxBootstrap&) {}
void NetGame::AfterBuild(Sandbox::SandboxBootstrap&) {}
void NetGame::SendBolt(Vec3, Vec3, float, bool, int) {}
int NetGame::SendMissile(int, const Gameplay::VoxelDroneAI*, Vec3, Vec3, Vec3) { return 0; }
void NetGame::SendBoom(int, Vec3, Vec3, Vec3) {}
void NetGame::SendSteer(int, Vec3, Vec3) {}
void NetGame::SendRail(Vec3, Vec3) {}
void NetGame::SendCut(Vec3, Vec3, Vec3, float, float, float, Vec3) {}
void NetGame::SendArc(Vec3, std::span<const Vec3>) {}
void NetGame::HitPilot(RemotePilot*, HitKind, float, Vec3) {}
void NetGame::Sweep(Vec3, Vec3, float, float, HitKind) {}
void NetGame::Splash(Vec3, Vec3, float, float, HitKind, const RemotePilot*) {}
void NetGame::ArcPilots(Vec3, Vec3) {}

float NetRules::Damage(HitKind kind)
{
    static constexpr float ByKind[] = {0, 90, 60, 200, 90, 4, 6}; // missile, blast, mega, rail, cutter, arc
    return kind == HitKind::Bolt ? BoltDamage(1, false) : ByKind[static_cast<int>(kind)];
}

float NetRules::BoltDamage(int plasmaLevel, bool quad)
{
    plasmaLevel = std::clamp(plasmaLevel, 1, Weapons::Arsenal::MaxPlasma);
    const float interval = Weapons::PlasmaOfLevel(plasmaLevel, Weapons::FirstPlasma()).fireInterval;
    const float bolt = 110 * (0.9f + 0.1f * plasmaLevel) * interval;
    return quad ? bolt * 1.25f * 0.9f / 4 : bolt;
}

} // namespace Korvane::Net
