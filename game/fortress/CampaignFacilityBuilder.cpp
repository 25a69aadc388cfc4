#include "game/fortress/CampaignFacilityBuilder.h"

#include "game/fortress/GeneratedFacilityBuilder.h"
#include "game/fortress/HandMadeFacilityBuilder.h"

namespace Korvane::Facility {

int CampaignFacilityBuilder::LevelSeed(const LevelOrder& order)
{
    using GeneratedFacilityBuilder::LevelSeed;
    return LevelSeed(order.planetSeed ? order.planetSeed : LevelSeed(order.runSeed, order.planet), order.seed);
}

FacilityBuilder::FacilityLayout CampaignFacilityBuilder::BuildAll(SceneObject& root, const LevelOrder& order)
{
    if (!Shuffled && !order.planetSeed)
        return HandMadeFacilityBuilder::BuildAll(root, order.seed, order.Tier());
    return GeneratedFacilityBuilder::BuildAll(root, LevelSeed(order), order.sector, order.planetSeed ? 0 : order.planet);
}

} // namespace Korvane::Facility
