#include "game/enemies/HiveMotherBoss.h"

#include "engine/core/SceneObject.h"
#include "game/audio/KorvaneAudio.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

HiveMotherBoss::HiveMotherBoss()
    : UlmecBoss({
          .label = "ULMEC HIVE-MOTHER",
          .barRange = 75,
          .patternSeconds = 5,
          .summonInterval = 15,
          .firstSummon = 4,
          .maxEscortsAlive = 3,
          .maxEscortsTotal = 10,
          .escortReach = 6.5f,
          .wide = {3, 6, 0.13f, {1.1f, 1.6f}, 5, 0.5f},
          .narrow = {2, 4, 0.15f, {0.95f, 1.35f}, 1.2f, 0.85f},
      })
{
}

void HiveMotherBoss::Enabled()
{
    Active = this;
    UlmecBoss::Enabled();
}

void HiveMotherBoss::Disabled()
{
    if (Active == this)
        Active = nullptr;
    UlmecBoss::Disabled();
}

void HiveMotherBoss::Started()
{
    UlmecBoss::Started();
    if (world)
        lastSquelchSolid = std::max(1, world->SolidCount);
    if (ai)
        ai->patrolRadius = 7;
}

void HiveMotherBoss::Update()
{
    constexpr int PainfulLoss = 120; // cells
    if (!Lives())
        return;
    if (world && lastSquelchSolid - world->SolidCount >= PainfulLoss) {
        lastSquelchSolid = world->SolidCount;
        KorvaneAudio::PlayAt(SoundId::HiveSquelch, ai->Center(), 0.85f);
    }
    TakeTurns();
}

Vec3 HiveMotherBoss::EscortBias() const { return UlmecBoss::EscortBias() + Down * 0.4f; }

void HiveMotherBoss::EscortCame() { KorvaneAudio::PlayAt(SoundId::HiveSquelch, ai->Center()); }

void HiveMotherBoss::CoreDestroyed(Vec3 corePos)
{
    constexpr int FinalAnchorKey = 3;
    KorvaneAudio::PlayAt(SoundId::HiveSquelch, corePos, 1.1f);
    LeavesAnchorKey(FinalAnchorKey, "HIVE-MOTHER ANCHOR KEY", Object().Parent(), corePos);
    RecordDefeat("HIVE_MOTHER", "ULMEC HIVE-MOTHER DESTROYED · TAKE FINAL ANCHOR KEY TO FUSION VAULT", {1, 0.72f, 0.3f, 1},
                 corePos + Right * 3.5f);
}

} // namespace Korvane::Gameplay
