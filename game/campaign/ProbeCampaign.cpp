#include "game/campaign/ProbeCampaign.h"

#include "engine/core/Hooks.h"
#include "engine/core/Settings.h"
#include "engine/core/Time.h"

namespace Korvane::Gameplay {
namespace {

std::string KeyOf(std::string_view sector) { return fmt::format("Korvane.ProbeCampaign.{}", sector); }

} // namespace

bool ProbeCampaign::IsNeutralized(std::string_view sector) { return Settings::GetInt(KeyOf(sector)) != 0; }
int ProbeCampaign::NeutralizedCount() { return static_cast<int>(std::ranges::count_if(Sectors, IsNeutralized)); }

void ProbeCampaign::Neutralize(const std::string& sector)
{
    if (sector.empty())
        return;
    const Settings::Together inFlight({}, Settings::When::Soon);
    Settings::SetInt(KeyOf(sector), 1);
    LastSector = sector;
    LastNeutralizedTime = Time::Now();
}

void ProbeCampaign::ResetAll()
{
    for (const auto sector : Sectors)
        Settings::Delete(KeyOf(sector));
}

void ProbeCampaign::ResetStatics()
{
    LastNeutralizedTime = -100;
    LastSector.clear();
}
static const Hooks::Anew atLoad(ProbeCampaign::ResetStatics);

} // namespace Korvane::Gameplay
