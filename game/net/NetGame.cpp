#include "game/net/NetGame.h"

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
void NetGame::NotifySectorWarp(const std::string&, int, const std::string&, const std::string&, bool) {}

} // namespace Korvane::Net
