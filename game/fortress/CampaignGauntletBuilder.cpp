#include "game/fortress/CampaignGauntletBuilder.h"

#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/GeneratedGauntletBuilder.h"

namespace Korvane::Facility {

FacilityBuilder::FacilityLayout CampaignGauntletBuilder::BuildAll(SceneObject& root, int seed)
{
    using namespace CampaignFacilityBuilder;
    if (GeneratedPlanet() || Shuffled)
        return GeneratedGauntletBuilder::BuildAll(root, LevelSeed(seed), Tier());
    return BuildHandMade(root, seed, Tier());
}

} // namespace Korvane::Facility
