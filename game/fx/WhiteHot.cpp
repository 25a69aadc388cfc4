#include "game/fx/WhiteHot.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/ShaderValues.h"

namespace Korvane::FX {

namespace {

constexpr float HoldSeconds = WhiteHot::Seconds * 0.35f;

struct Spot {
    Vec3 centre;
    float radius, born, level;
};

std::vector<Spot> spots;
Ref<WhiteHot> runner;

/// Shaders read only the first `_KvnWhiteCount` entries, but the lists always have their full length.
void Push()
{
    std::vector<Vec4> places(WhiteHot::Max, Vec4{0}), levels(WhiteHot::Max, Vec4{0});
    for (size_t i = 0; i < spots.size(); ++i) {
        places[i] = Vec4(spots[i].centre, spots[i].radius);
        levels[i].x = spots[i].level;
    }
    ShaderGlobals().Set("_KvnWhite", std::move(places));
    ShaderGlobals().Set("_KvnWhiteLevel", std::move(levels));
    ShaderGlobals().Set("_KvnWhiteCount", WhiteHot::Count());
}

} // namespace

int WhiteHot::Count() { return static_cast<int>(spots.size()); }

float WhiteHot::LevelAt(float elapsed) { return 1 - Smooth((elapsed - HoldSeconds) / (Seconds - HoldSeconds)); }

void WhiteHot::Add(Vec3 centre, float radius)
{
    if (Count() == Max)
        spots.erase(std::min_element(spots.begin(), spots.end(), [](const Spot& a, const Spot& b) { return a.born < b.born; }));
    spots.push_back({centre, radius, Time::Now(), 1});
    Push();
    if (!runner)
        runner = SceneObject::Create("White Hot Spots").Add<WhiteHot>();
}

void WhiteHot::Clear()
{
    spots.clear();
    Push();
}

void WhiteHot::ResetStatics()
{
    runner = nullptr;
    Clear();
}
static const Hooks::Anew atLoad(WhiteHot::ResetStatics);

void WhiteHot::Update()
{
    if (spots.empty())
        return;
    for (Spot& spot : spots)
        spot.level = LevelAt(Time::Now() - spot.born);
    std::erase_if(spots, [](const Spot& spot) { return spot.level <= 0; });
    Push();
}

void WhiteHot::Destroyed()
{
    if (!runner || runner == this)
        Clear();
}

} // namespace Korvane::FX
