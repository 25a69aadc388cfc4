#include "game/fortress/HandMadeSite.h"

#include "game/campaign/CodeShard.h"
#include "game/campaign/LootSpot.h"
#include "game/campaign/ShieldSpark.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/hazards/CrusherPiston.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/hazards/SweepingHazardBeam.h"
#include "game/pilot/ScanTarget.h"

namespace Korvane::Facility {

using namespace Gameplay;

namespace {

const Quat Back = AngleAxis(180, Up); // toward who comes in

}

void HandMadeSite::AddEnemy(int room, Tier kind, Vec3 at) const
{
    UlmecEnemyFactory::Build(Content(room), kind, at, Back);
    site.layout.drones.push_back(at);
}

void HandMadeSite::AddProtector(int room, Tier kind, Vec3 guarded, Vec3 at) const
{
    UlmecEnemyFactory::BuildProtector(Content(room), kind, guarded, at, Back);
    site.layout.drones.push_back(at);
}

void HandMadeSite::GuardCpu(int room, std::initializer_list<std::pair<Tier, Vec3>> guards) const
{
    if (FacilitySite::IsCpuDefeated())
        return;
    site.AddCpuSpawners();
    for (const auto& [kind, at] : guards)
        AddEnemy(room, kind, at);
}

void HandMadeSite::AddSpawner(int room, Vec3 at, float degrees, std::vector<Tier> kinds) const
{
    UlmecSpawnerBeacon::Create(Content(room), at, AngleAxis(degrees, Up), &site.lamps, std::move(kinds));
}

void HandMadeSite::AddJumpScare(int room, Vec3 at) const
{
    UlmecEnemyFactory::SpawnMiniBossJumpScare(Content(room), at, Back, false);
}

void HandMadeSite::AddBeam(int room, Vec3 at, Vec3 axis, float degrees, float speed, float phase) const
{
    SweepingHazardBeam::Create(Content(room), at, Down, axis, degrees, speed, phase);
}

void HandMadeSite::AddCrusher(int room, Vec3 retracted, Vec3 extended, float cycleSeconds, float phase) const
{
    constexpr Vec3 Head{4.5f, 8, 3.2f};
    CrusherPiston::Create(Content(room), retracted, extended, Head, cycleSeconds, phase);
}

void HandMadeSite::AddConduit(int room, Vec3 start, Vec3 end) const
{
    ElectricalArcHazard::CreateConduitCable(Content(room), start, end);
}

void HandMadeSite::AddCache(int room, Vec3 at) const { ShieldSpark::SpawnCache(&Content(room), at); }

void HandMadeSite::AddArmory(int room, Vec3 at, const char* key, Weapons::UpgradeId preferred) const
{
    LootSpot::CreateArmory(Content(room), at, key, preferred);
}

void HandMadeSite::AddShard(Vec3 at) const { CodeShard::Spawn(site.root, at); }

void HandMadeSite::MarkVault(Vec3 at, const std::string& label) const
{
    ScanTarget::Create(site.root, at, ScanKind::Vault, label);
}

} // namespace Korvane::Facility
