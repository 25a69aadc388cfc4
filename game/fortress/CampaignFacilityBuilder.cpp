#include "game/fortress/CampaignFacilityBuilder.h"

#include "game/pilot/CampaignRunState.h"

namespace Korvane::Facility {

int CampaignFacilityBuilder::GeneratedPlanet()
{
    const auto* run = Gameplay::CampaignRunState::Instance();
    return EditorGeneratedSeed ? EditorGeneratedSeed : run ? run->generatedPlanet : 0;
}

} // namespace Korvane::Facility
