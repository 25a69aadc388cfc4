#include "game/run/CampaignRunState.h"

#include "engine/core/Settings.h"
#include "game/run/ShardCount.h"
#include "game/run/StoredRun.h"

#include <charconv>

namespace Korvane::Gameplay {
namespace {

constexpr std::string_view PrefCurrentPlanet = "Korvane.Campaign.CurrentPlanet",
                           PrefHighestSector = "Korvane.Campaign.HighestUnlockedSector",
                           PrefCompletedPlanets = "Korvane.Campaign.CompletedPlanets",
                           PrefCompletedSectors = "Korvane.Campaign.CompletedSectors",
                           PrefDronesLost = "Korvane.Campaign.DronesLost", PrefRun = "Korvane.Campaign.Run",
                           TimesStored = "Korvane.Campaign.TimesStored";

void LoadInt(std::string_view key, int& value, int least, int most, int fallback)
{
    if (Settings::Has(key))
        value = std::clamp(Settings::GetInt(key, fallback), least, most);
}

/// Numbers between commas; whatever isn't one is passed over.
void LoadIntSet(std::string_view key, InOrder<int>& set)
{
    if (!Settings::Has(key))
        return;
    set.clear();
    const std::string text = Settings::GetString(key);
    for (size_t from = 0; from <= text.size();) {
        const size_t end = std::min(text.find(',', from), text.size());
        int number = 0;
        const auto read = std::from_chars(text.data() + from, text.data() + end, number);
        if (read.ec == std::errc() && read.ptr == text.data() + end)
            set.insert(number);
        from = end + 1;
    }
}

} // namespace

/// Of two running copies of the game, the one that stores first has its campaign kept.
void CampaignRunState::SaveDestructionProgress() const
{
    if (IsSetAside())
        return;
    const Settings::Together whole(TimesStored, Settings::When::Soon);
    Settings::SetInt(PrefCurrentPlanet, currentPlanet);
    Settings::SetInt(PrefHighestSector, highestUnlockedSector);
    Settings::SetInt(PrefDronesLost, dronesLost);
    Settings::SetString(PrefCompletedPlanets, fmt::format("{}", fmt::join(completedPlanets, ",")));
    Settings::SetString(PrefCompletedSectors, fmt::format("{}", fmt::join(completedSectors, ",")));
    Settings::SetString(PrefRun, StoredRun::Write(*this));
}

void CampaignRunState::SaveChanges() const
{
    if (Settings::GetString(PrefRun) != StoredRun::Write(*this))
        SaveDestructionProgress();
}

bool CampaignRunState::LoadDestructionProgress()
{
    if (!Settings::Has(PrefCurrentPlanet))
        return false;
    static_cast<CampaignRun&>(*this) = {};
    LoadInt(PrefCurrentPlanet, currentPlanet, 1, TotalPlanets, 1);
    LoadInt(PrefHighestSector, highestUnlockedSector, 1, SectorsPerPlanet, 1);
    LoadInt(PrefDronesLost, dronesLost, 0, TotalDropshipDrones, 0);
    LoadIntSet(PrefCompletedPlanets, completedPlanets);
    LoadIntSet(PrefCompletedSectors, completedSectors);
    StoredRun::Read(Settings::GetString(PrefRun), *this);
    CountShards();
    return true;
}

/// Begins with those that the run has. The others of a level are known once it is built.
void CampaignRunState::CountShards()
{
    ShardCount::Known = collectedIds;
    ShardCount::Collected = shardsCollected = static_cast<int>(collectedIds.size());
}

} // namespace Korvane::Gameplay
