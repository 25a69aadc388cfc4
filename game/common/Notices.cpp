#include "game/common/Notices.h"

#include "engine/core/Hooks.h"
#include "engine/core/Time.h"

namespace Korvane::Notices {
namespace {

std::vector<Notice> notices;

} // namespace

float Notice::Strength() const
{
    constexpr float FadeSeconds = 0.8f;
    return Clamp01((since + Seconds - Time::Unscaled()) / FadeSeconds);
}

void Post(const std::string& label, Color col)
{
    if (label.empty())
        return;
    std::erase_if(notices, [&](const Notice& notice) { return notice.label == label; }); // else one line stands there thrice
    notices.insert(notices.begin(), {label, col, Time::Unscaled()});
    if (notices.size() > Most)
        notices.pop_back();
}

const std::vector<Notice>& Current()
{
    std::erase_if(notices, [](const Notice& notice) { return Time::Unscaled() >= notice.since + Seconds; });
    return notices;
}

void Reset() { notices.clear(); }
static const Hooks::Anew atLoad(Reset);

} // namespace Korvane::Notices
