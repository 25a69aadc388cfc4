/*
 * Drives the faltering of lamps on backup power from two sources. Update starts a dip in a group
 * of visible lamps whenever the last one is over and its wait has passed, while OnShock, called
 * through PowerShock, queues the lamps around a blast. Step turns both queues into boxes with a
 * brightness level for the shaders and puts out the lamps a blast has doomed. Lights belonging to
 * the same fixtures get the same start and seed, so they flicker in step with the boxes.
 */
#include "game/lamps/PowerFluctuations.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/ShaderValues.h"
#include "game/common/KorvaneLayers.h"
#include "game/lamps/FacilityLight.h"
#include "game/power/PowerCurves.h"
#include "game/power/PowerShock.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {
namespace {

constexpr float MinGap = 2.5f, MaxGap = 7; ///< seconds between two dips
// Five dips and 28 shocked lamps already make 33, one more than there are boxes, and further
// blasts can add to that; Step() therefore has to stop at MostBoxes.
constexpr size_t MostLights = 5, MostBoxes = 32, MostShocked = 28, MostShockedRed = 10;
constexpr size_t MostSeen = 36, MostTested = 48;
constexpr float ShockSpeed = 45; ///< metres a second
// ViewCone is the cosine of the widest angle from the view axis, about 57 degrees.
constexpr float NearLimit = 3, FarLimit = 40, ViewCone = 0.55f, GroupRadius = 9;

/// Lights that belong to a fixture flicker with it.
void Bulbs(const Bounds& fixture, float from, uint32_t seed, bool blast, bool surge)
{
    const Bounds around = fixture.Grown(1.5f);
    for (const auto& light : FacilityLight::All)
        if (light && around.Contains(light->Anchor()))
            light->Glitch(from, seed, blast, surge);
}

} // namespace

void PowerFluctuations::Created()
{
    dice.Seed(EffectRandom().Bits());
    // One light for each lamp a dip can hold, made in advance and only switched on and moved
    // later.
    for (size_t i = 0; i < MostLights; ++i) {
        auto& light = SceneObject::Create("Power Surge Light", Object()).Add<PointLight>();
        light.range = 4;
        light.SetEnabled(false);
        casts.push_back(light);
    }
    Scan(); // while the level loads: its thousands of lamps take longer than a frame
}

void PowerFluctuations::Enabled()
{
    // The callback holds a bare this, so Disabled() has to take it out again.
    PowerShock.Add(*this, [this](Vec3 at, float power) { OnShock(at, power); });
}

void PowerFluctuations::Disabled()
{
    PowerShock.Remove(*this);
    running.clear();
    shocked.clear();
    drawn = false;
    // Shader globals do not belong to this component; left alone, the last values would go on
    // affecting the picture.
    for (const char* value : {"_KvnGlitchCount", "_KvnBeat", "_KvnSurge"})
        ShaderGlobals().Set(value, 0);
    for (const auto& light : casts)
        if (light)
            light->SetEnabled(false);
}

void PowerFluctuations::Started()
{
    Scan();
    nextAt = Time::Now() + dice.Range(3.0f, 7.0f);
}

/// What was built since the last look.
void PowerFluctuations::Scan()
{
    for (const auto& world : Voxels::VoxelWorld::All) {
        // A world without backup power gets the empty ticket and is not marked as scanned, so it
        // is picked up by a later scan once its power has failed. Marked worlds are skipped, which
        // keeps their lamps from being listed twice.
        const LifeTicket ticket = world && world->BackupPower ? world->Ticket() : LifeTicket{};
        if (ticket != LifeTicket{} && scanned.emplace(ticket.slot, ticket.generation).second)
            std::ranges::move(PowerLamp::FindIn(*world), std::back_inserter(lamps));
    }
}

void PowerFluctuations::Update()
{
    // Lamps of a group start up to 0.25 seconds late, so the last one needs this much longer to
    // finish its dip.
    constexpr float Afterwards = 0.25f;
    const float now = Time::Now(), level = Time::SinceSceneLoad();
    // Both curves are sent as their distance from 1, so 0 means normal light, which is also what
    // Disabled() leaves behind.
    ShaderGlobals().Set("_KvnBeat", PowerCurves::LampPulse(level) - 1);
    ShaderGlobals().Set("_KvnSurge", PowerCurves::LampSurge(level) - 1);
    if (!running.empty()) {
        if (now > startedAt + PowerCurves::DipLength(surge) + Afterwards)
            running.clear();
    } else if (now >= nextAt) {
        const Camera* eye = Camera::Main();
        // If no lamp was in sight, or there is no camera, it tries again after a second instead of
        // waiting a full gap.
        nextAt = now + (eye && TryStart(*eye) ? dice.Range(MinGap, MaxGap) : 1);
    }
    Step(now);
}

// ---- Dips -----------------------------------------------------------------------------------------------------------

std::vector<size_t> PowerFluctuations::InSight(const Camera& eye) const
{
    const Vec3 from = eye.Pose().Position(), forward = eye.Pose().Forward();
    const auto distance = [&](size_t i) { return glm::distance(lamps[i].point, from); };
    std::vector<size_t> candidates;
    // The cheap tests of range, angle and standing come before any ray is cast. Comparing the dot
    // product with ViewCone * away saves normalising the direction. Red lamps are listed first,
    // and the stable sort below lets them keep that lead only at equal distance.
    for (const bool red : {true, false})
        for (size_t i = 0; i < lamps.size(); ++i)
            if (const float away = distance(i); lamps[i].IsRed() == red && away >= NearLimit && away <= FarLimit &&
                                                glm::dot(lamps[i].point - from, forward) >= ViewCone * away &&
                                                lamps[i].Standing())
                candidates.push_back(i);
    // Up to 36 candidates are all tested. Of 200, only the nearest 48 get a ray, which leaves 12
    // spare for those hidden behind walls.
    if (candidates.size() > MostSeen) {
        std::ranges::stable_sort(candidates, {}, distance);
        candidates.resize(std::min(candidates.size(), MostTested));
    }
    std::vector<size_t> seen;
    for (const size_t i : candidates) {
        const Vec3 way = lamps[i].point - from;
        const Hit hit = Physics::Ray(from, way, glm::length(way), KorvaneLayers::WallMask);
        // The ray ends at the lamp itself, so a hit within half a metre of it is taken for its own
        // fixture and not for something in the way.
        if (!hit || glm::distance(hit.point, lamps[i].point) < 0.5f)
            seen.push_back(i);
        if (seen.size() == MostSeen)
            break;
    }
    return seen;
}

std::vector<size_t> PowerFluctuations::PickGroup(const std::vector<size_t>& seen)
{
    // Needs at least one entry in seen; TryStart() returns before this when there is none.
    const size_t first = seen[dice.Range(0, static_cast<int>(seen.size()))];
    const auto distance = [&](size_t i) { return glm::distance(lamps[i].point, lamps[first].point); };
    std::vector<size_t> group;
    std::ranges::copy_if(seen, std::back_inserter(group), [&](size_t i) { return distance(i) <= GroupRadius; });
    std::ranges::stable_sort(group, {}, distance);
    // Leaves one to five lamps, the nearest to the chosen one. That one lies at distance 0, so the
    // group is not empty.
    group.resize(std::min<size_t>(group.size(), 1 + dice.Range(0, static_cast<int>(MostLights))));
    return group;
}

bool PowerFluctuations::TryStart(const Camera& eye)
{
    Scan();
    const std::vector<size_t> seen = InSight(eye);
    if (seen.empty())
        return false;
    surge = dice.Value() < 0.5f;
    startedAt = Time::Now();
    for (const size_t lamp : PickGroup(seen)) {
        const Dipping& dip = running.emplace_back(Dipping{lamp, dice.Range(0.0f, 0.25f), NewSeed()});
        // The light gets the delay and seed that Step() uses for the box, so both follow the same
        // curve.
        Bulbs(lamps[lamp].bounds, startedAt + dip.delay, dip.seed, false, surge);
    }
    return true;
}

// ---- Blasts ---------------------------------------------------------------------------------------------------------

/// Small ones come after all others.
std::vector<size_t> PowerFluctuations::Nearest(Vec3 at, float radius, size_t most, bool red) const
{
    std::vector<std::pair<float, size_t>> ranked;
    for (size_t i = 0; i < lamps.size(); ++i)
        if (const float away = glm::distance(lamps[i].point, at);
            lamps[i].IsRed() == red && away <= radius && lamps[i].Standing())
            ranked.push_back({away + (lamps[i].cells.size() < 3 ? radius : 0), i});
    std::ranges::stable_sort(ranked, {}, &std::pair<float, size_t>::first);
    std::vector<size_t> nearest;
    for (const auto& entry : ranked | std::views::take(most))
        nearest.push_back(entry.second);
    return nearest;
}

void PowerFluctuations::OnShock(Vec3 at, float power)
{
    power = Clamp01(power);
    // A power of 0.5 reaches 16.5 metres and dooms one lamp; full power reaches 24 metres and
    // dooms two.
    const size_t blowOut = power >= 0.75f ? 2 : power >= 0.45f ? 1 : 0;
    const float radius = 9 + 15 * power, now = Time::Now();
    Scan();
    std::vector<size_t> near = Nearest(at, radius, MostShockedRed, true);
    // Red lamps take up to 10 of the 28 places, and the others fill whatever is left.
    std::ranges::copy(Nearest(at, radius, MostShocked - near.size(), false), std::back_inserter(near));

    std::vector<size_t> choice; // emergency lamps never blow out, tiny ones only where there are no others
    for (const size_t least : {3, 1})
        if (choice.empty())
            std::ranges::copy_if(near, std::back_inserter(choice),
                                 [&](size_t i) { return !lamps[i].IsRed() && lamps[i].cells.size() >= least; });
    std::set<size_t> doomed;
    // The set ignores a lamp drawn twice, so the draw repeats until there are enough different
    // ones. The limit of choice.size() is what lets it end.
    while (doomed.size() < std::min(blowOut, choice.size()))
        doomed.insert(choice[dice.Range(0, static_cast<int>(choice.size()))]);

    for (const size_t lamp : near) {
        // The shock travels outwards: a lamp 9 metres away starts 0.2 seconds after the blast.
        Shocked shock{lamp, now + glm::distance(at, lamps[lamp].point) / ShockSpeed, NewSeed(), doomed.contains(lamp)};
        const auto earlier = std::ranges::find(shocked, lamp, &Shocked::lamp);
        if (earlier == shocked.end()) {
            shocked.push_back(shock);
        } else {
            // A second blast restarts the shock of a lamp but must not spare one that is already
            // doomed.
            shock.dies |= earlier->dies;
            *earlier = shock;
        }
        Bulbs(lamps[lamp].bounds, shock.start, shock.seed, true, false);
    }
    // Reaches the lights that Bulbs() has not touched. Those already glitching are left out, or
    // they would lose the seed they share with their fixture.
    for (const auto& light : FacilityLight::All)
        if (const float away = light ? glm::distance(light->Anchor(), at) : INFINITY; away <= radius && !light->Glitching())
            light->Glitch(now + away / ShockSpeed, NewSeed(), true, false);
    // A blast can bring the next dip forward but not put it off.
    nextAt = std::min(nextAt, now + MinGap);
}

// ---- The picture ----------------------------------------------------------------------------------------------------

void PowerFluctuations::Step(float now)
{
    constexpr float Shining = 1.05f, DiesAfter = 0.7f * PowerCurves::ShockSeconds, Margin = 0.02f;
    std::vector<Vec4> mins, maxs;
    const auto box = [&](const PowerLamp& lamp, float level) {
        // The fourth component of the lower corner carries the brightness level; the margin keeps
        // the fixture's surface inside the box.
        mins.push_back(Vec4(lamp.bounds.min - Margin, level));
        maxs.push_back(Vec4(lamp.bounds.max + Margin, 0));
    };
    // All go dark first, and ShowSurge() lights again those that this frame needs.
    for (const auto& light : casts)
        light->SetEnabled(false);
    for (size_t i = 0; i < running.size(); ++i) {
        const PowerLamp& lamp = lamps[running[i].lamp];
        const float level = PowerCurves::Dip(now - startedAt - running[i].delay, surge, running[i].seed);
        box(lamp, level);
        if (level > Shining && i < casts.size() && lamp.Standing())
            ShowSurge(*casts[i], lamp, level);
    }
    // Runs backwards so that erasing an entry does not make the loop skip one, and works on a copy
    // because the entry is erased before its last use.
    for (size_t i = shocked.size(); i-- > 0;) {
        const Shocked shock = shocked[i];
        const float since = now - shock.start;
        // A doomed lamp is cut off at 70 percent of the shock and goes out there, before its
        // flicker has settled.
        if (since >= (shock.dies ? DiesAfter : PowerCurves::ShockSeconds)) {
            shocked.erase(shocked.begin() + i);
            if (shock.dies)
                lamps[shock.lamp].PutOut();
        } else if (mins.size() < MostBoxes) {
            box(lamps[shock.lamp], PowerCurves::Shock(since, shock.seed));
        }
    }
    // When the last box has gone, one more pass sends a count of 0; after that nothing is sent
    // until there are boxes again.
    if (mins.empty() && !drawn)
        return;
    drawn = !mins.empty();
    ShaderGlobals().Set("_KvnGlitchCount", static_cast<int>(mins.size()));
    // The arrays are filled up to a fixed length after the count was sent, so the count still
    // tells how many entries are real.
    mins.resize(MostBoxes);
    maxs.resize(MostBoxes);
    ShaderGlobals().Set("_KvnGlitchMin", std::move(mins));
    ShaderGlobals().Set("_KvnGlitchMax", std::move(maxs));
}

void PowerFluctuations::ShowSurge(PointLight& light, const PowerLamp& lamp, float level)
{
    const Camera* eye = Camera::Main();
    if (!eye)
        return;
    const Vec3 glow(Voxels::VoxelWorld::Palette()[static_cast<size_t>(lamp.type)].emission);
    // Dividing by the strongest channel keeps only the hue, and the floor of 0.01 avoids a
    // division by zero for a black emission. The power of 1 / 2.2 is the usual step from linear to
    // gamma colour.
    light.color = Color(glm::pow(glow / std::max({glow.x, glow.y, glow.z, 0.01f}), Vec3{1 / 2.2f}), 1);
    light.intensity = (level - 1) * 1.2f;
    // Moved 0.4 metres towards the eye, so that it lights the side in view and does not sit inside
    // the fixture.
    light.Pose().SetPosition(lamp.point + 0.4f * Normalised(eye->Pose().Position() - lamp.point));
    light.SetEnabled(true);
}

} // namespace Korvane::Facility
