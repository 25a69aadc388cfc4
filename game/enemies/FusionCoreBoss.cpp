#include "game/enemies/FusionCoreBoss.h"

#include "engine/core/SceneObject.h"
#include "game/common/Colors.h"
#include "game/enemies/OrbitBreakRing.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/pilot/PlayerVitals.h"

namespace Korvane::Gameplay {

FusionCoreBoss::FusionCoreBoss()
    : UlmecBoss({
          .label = "FUSION CORE WARDEN",
          .barRange = 95,
          .patternSeconds = 5.5f,
          .summonInterval = 19.5f,
          .firstSummon = 5,
          .maxEscortsAlive = 2,
          .maxEscortsTotal = 6,
          .escortReach = 7,
          .wide = {3, 6, 0.12f, {1.1f, 1.6f}, 4.6f, 0.55f},
          .narrow = {2, 4, 0.15f, {0.95f, 1.35f}, 1, 0.85f},
      })
{
}

void FusionCoreBoss::Enabled()
{
    Alive.push_back(this);
    UlmecBoss::Enabled();
}

void FusionCoreBoss::Disabled()
{
    std::erase(Alive, this);
    UlmecBoss::Disabled();
}

void FusionCoreBoss::Started()
{
    constexpr Vec3 SpireCenter{0, 184, 0};
    constexpr float SpireOrbit = 19;
    UlmecBoss::Started();
    if (!ai)
        return;
    const bool own = customOrbitRadius > 0.1f;
    ai->guardOrbit = true;
    ai->guardCenter = own ? customOrbitCenter : SpireCenter;
    ai->guardRadius = own ? customOrbitRadius : SpireOrbit;
    ai->guardHeight = 0;
    ai->orbitSpeed = 0.12f;
}

void FusionCoreBoss::Update()
{
    if (Lives())
        TakeTurns();
}

void FusionCoreBoss::ReleaseAllFromOrbit()
{
    for (const auto& warden : std::vector(Alive)) // an alert may end one
        if (warden)
            warden->ReleaseFromOrbit();
}

void FusionCoreBoss::ReleaseFromOrbit()
{
    if (releasedFromOrbit || !ai || ai->Current() == VoxelDroneAI::State::Dead)
        return;
    releasedFromOrbit = true;
    ai->guardOrbit = false;
    ai->maxSpeed = std::max(ai->maxSpeed, 11.5f);
    ai->acceleration = std::max(ai->acceleration, 14.0f);
    ai->detectRange = std::max(ai->detectRange, 140.0f);
    ai->loseRange = std::max(ai->loseRange, 240.0f);
    const Vec3 center = ai->guardCenter;
    const float radius = ai->guardRadius;
    if (auto* pilot = Pilot())
        ai->Alert(pilot->Pose().Position(), true);
    OrbitBreakRing::Spawn(center, radius);
}

void FusionCoreBoss::CoreDestroyed(Vec3 corePos)
{
    std::erase(Alive, this);
    RecordDefeat("FUSION_BOSS", "FUSION CORE WARDEN DESTROYED · ANCHOR SOCKETS UNBLOCKED", Colors::Safe, corePos);
}

} // namespace Korvane::Gameplay
