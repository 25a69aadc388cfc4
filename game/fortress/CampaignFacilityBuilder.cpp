#include "game/fortress/CampaignFacilityBuilder.h"

#include "game/fortress/GeneratedFacilityBuilder.h"
#include "game/fortress/HandMadeFacilityBuilder.h"
#include "game/pilot/CampaignRunState.h"

namespace Korvane::Facility {

using Gameplay::CampaignRunState;

int CampaignFacilityBuilder::GeneratedPlanet()
{
    const auto* run = CampaignRunState::Instance();
    return EditorGeneratedSeed ? EditorGeneratedSeed : run ? run->generatedPlanet : 0;
}

int CampaignFacilityBuilder::Tier()
{
    const auto* run = CampaignRunState::Instance();
    return std::clamp(EditorSectorOverride >= 1 ? EditorSectorOverride : run ? run->GlobalDifficultyTier() : 1, 1, 9);
}

int CampaignFacilityBuilder::LevelSeed(int seed)
{
    const int uncharted = GeneratedPlanet();
    return GeneratedFacilityBuilder::LevelSeed(uncharted ? uncharted : GeneratedFacilityBuilder::CampaignSeed(PlanetOf(Tier())),
                                               seed);
}

FacilityBuilder::FacilityLayout CampaignFacilityBuilder::BuildAll(SceneObject& root, int seed)
{
    const int tier = Tier();
    if (!Shuffled && !GeneratedPlanet())
        return HandMadeFacilityBuilder::BuildAll(root, seed, tier);
    return GeneratedFacilityBuilder::BuildAll(root, LevelSeed(seed), SectorOf(tier), GeneratedPlanet() ? 0 : PlanetOf(tier));
}

} // namespace Korvane::Facility
