#include "game/cockpit/NavRadar.h"

#include "engine/core/Time.h"

namespace Korvane::Gameplay {
namespace {

std::vector<NavRadar::Callout> callouts;

} // namespace

void NavRadar::NotifyDestroyed(const std::string& label, Color col)
{
    if (label.empty())
        return;
    callouts.insert(callouts.begin(), {label, col, Time::Now()});
    if (callouts.size() > MostCallouts)
        callouts.pop_back();
}

const std::vector<NavRadar::Callout>& NavRadar::Callouts()
{
    std::erase_if(callouts, [](const Callout& callout) { return Time::Now() > callout.since + CalloutSeconds; });
    return callouts;
}

void NavRadar::ResetStatics() { callouts.clear(); }

} // namespace Korvane::Gameplay
