#include "game/enemies/UlmecArchon.h"

#include "engine/core/SceneObject.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/FusionCoreBoss.h"
#include "game/enemies/StandingSolids.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/reactor/ReactorCore.h"

namespace Korvane::Gameplay {

UlmecArchon::UlmecArchon()
    : UlmecBoss({
          .label = "ULMEC CORE ARCHON",
          .barRange = 65,
          .patternSeconds = 6,
          .summonInterval = 18,
          .firstSummon = 4,
          .maxEscortsAlive = 3,
          .maxEscortsTotal = 8,
          .escortReach = 7,
          .wide = {3, 6, 0.11f, {1.2f, 1.8f}, 4, 0.5f},
          .narrow = {2, 3, 0.17f, {0.9f, 1.3f}, 0.8f, 0.95f},
      })
{
}

void UlmecArchon::Started()
{
    UlmecBoss::Started();
    if (!ai)
        return;
    const auto away = [&](const ReactorCore* one) { return glm::distance(one->Center(), ai->Center()); };
    const std::vector<ReactorCore*> all = FindAll<ReactorCore>();
    const auto nearest = std::ranges::min_element(all, {}, away);
    if (nearest == all.end() || (*nearest)->IsDestroyed)
        return;
    core = *nearest;
    GuardCore();
}

void UlmecArchon::GuardCore()
{
    constexpr float Nearest = 10, Highest = 8;
    const Vec3 centre = core->Center(), out = ai->Center() - centre;
    ai->guardOrbit = true;
    ai->guardCenter = centre;
    ai->guardHeight = std::clamp(out.y, -Highest, Highest);
    const float distance = std::hypot(out.x, out.z);
    ai->guardRadius =
        distance > Nearest ? std::max(Nearest, std::min(distance, OpenRadius(centre + Up * ai->guardHeight))) : Nearest;
    core->Destroyed.Add(*this, [this](ReactorCore&) {
        if (ai)
            ai->guardOrbit = false;
    });
}

float UlmecArchon::OpenRadius(Vec3 p) const
{
    constexpr int Ways = 8;
    const float reach = ai->bodyRadius + 33;
    QueryFilter walls = StandingSolids(KorvaneLayers::StructureMask, &Object());
    walls.accepts = [this, standing = walls.accepts](const Collider& collider) {
        return standing(collider) && !(core && collider.Object().IsUnder(core->Object()));
    };
    float open = reach;
    for (int i = 0; i < Ways; ++i)
        if (const Hit wall = Physics::Ray(p, AngleAxis(360.0f / Ways * static_cast<float>(i), Up) * Forward, reach, walls))
            open = std::min(open, wall.distance);
    return std::min(30.0f, open - ai->bodyRadius - 3);
}

void UlmecArchon::Update()
{
    if (!Lives())
        return;
    if (ai->guardOrbit && core && !core->IsDestroyed)
        ai->guardCenter = core->Center(); // it may ride on something
    TakeTurns();
}

bool UlmecArchon::HidesBar() const { return FusionCoreBoss::AnyAlive() || ai->Current() != VoxelDroneAI::State::Combat; }

} // namespace Korvane::Gameplay
