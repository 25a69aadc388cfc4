#include "game/fortress/CampaignGauntletBuilder.h"

#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/GeneratedGauntletBuilder.h"

namespace Korvane::Facility {

FacilityBuilder::FacilityLayout CampaignGauntletBuilder::BuildAll(SceneObject& root, const LevelOrder& order)
{
    using namespace CampaignFacilityBuilder;
    if (order.planetSeed || Shuffled)
        return GeneratedGauntletBuilder::BuildAll(root, LevelSeed(order), order.Tier());
    return BuildHandMade(root, order.seed, order.Tier());
}

} // namespace Korvane::Facility
