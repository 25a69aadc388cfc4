#include "game/cockpit/DamageFx.h"

#include "engine/core/Noise.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/audio/KorvaneAudio.h"
#include "game/cockpit/HoloCanvas.h"
#include "game/cockpit/ShipSchematic.h"
#include "game/pilot/PlayerVitals.h"

#include <numbers>
#include <span>

namespace Korvane::Gameplay {
namespace {

constexpr float DamagedBelow = 0.3f, CriticalBelow = 0.15f, CrackedFrom = 0.05f, HealedAbove = 0.08f; // shares of the hull
constexpr float MessageSeconds = 3, ToneEvery = 1.5f, ShieldAlarmEvery = 1.15f;
constexpr float CrackSeconds = 0.35f, HealSeconds = 2;
constexpr const char *Damaged = "HULL DAMAGED", *Critical = "HULL CRITICAL";

/// How the glass breaks, on a screen of 1600 × 900.
const std::vector<Vec2> Cracks[] = {
    {{0, 170}, {96, 214}, {148, 330}, {214, 372}},
    {{96, 214}, {190, 186}, {262, 206}},
    {{148, 330}, {112, 420}, {134, 486}},
    {{60, 197}, {78, 250}},
    {{1600, 90}, {1486, 170}, {1440, 300}, {1500, 380}},
    {{1486, 170}, {1388, 136}, {1322, 152}},
    {{1440, 300}, {1370, 330}},
    {{1455, 258}, {1400, 236}},
    {{1600, 720}, {1500, 700}, {1450, 640}},
    {{1500, 700}, {1462, 748}},
    {{320, 0}, {352, 88}, {452, 128}},
    {{352, 88}, {300, 160}},
    {{338, 50}, {388, 52}},
    {{0, 760}, {90, 730}, {130, 650}},
    {{90, 730}, {150, 772}},
    {{1210, 900}, {1190, 846}, {1232, 800}},
};

int Stage(float hull) { return hull <= CrackedFrom ? 3 : hull < CriticalBelow ? 2 : hull < DamagedBelow ? 1 : 0; }

float Dice(float from, float to) { return EffectRandom().Range(from, to); }

} // namespace

DamageFx::Levels DamageFx::Level(float hull, bool cracked)
{
    return {.pulse = hull >= 0.5f           ? 0
                     : hull < CriticalBelow ? 1
                                            : 0.8f - 0.45f * Clamp01((hull - CriticalBelow) / 0.35f),
            .beats = 1.5f - 0.9f * Clamp01((hull - CrackedFrom) / 0.45f),
            .glitch = hull >= DamagedBelow ? 0 : 1 - 0.65f * Clamp01((hull - CrackedFrom) * 4),
            .crack = hull <= CrackedFrom || (cracked && hull <= HealedAbove) ? 1.0f : 0.0f,
            .warning = hull < CriticalBelow};
}

void DamageFx::Started()
{
    vitals = Object().GetInParents<PlayerVitals>();
    if (vitals)
        vitals->Revived.Add(*this, [this] { Clear(); });
}

void DamageFx::Clear()
{
    level = {};
    beat = crack = glitchEnd = nextShieldAlarm = nextDrop = dropEnd = 0;
    lastStage = 0;
    messageAt = -10;
}

void DamageFx::Update()
{
    if (!vitals || vitals->Dead())
        return;
    const float t = Time::Now(), hull = vitals->HullShare();
    level = Level(hull, level.crack > 0);
    beat = level.pulse > 0 ? beat + Time::Delta() * level.beats : 0;
    crack = MoveToward(crack, level.crack, Time::Delta() / (level.crack > crack ? CrackSeconds : HealSeconds));
    Announce(hull, t);
    if (level.glitch > 0 && t >= nextGlitch)
        Glitch(t);
    SoundAlarms(t);
    DropPanels(t);
}

void DamageFx::Announce(float hull, float t)
{
    const int stage = Stage(hull);
    if (stage > lastStage) {
        message = stage == 1 ? Damaged : Critical;
        messageAt = nextGlitch = t;
    }
    lastStage = stage;
}

void DamageFx::SoundAlarms(float t)
{
    if (level.warning && t >= nextTone) {
        nextTone = t + ToneEvery;
        KorvaneAudio::Play2D(SoundId::LowHull);
    }
    if (!ShipSchematic::InRed(vitals->ShieldShare())) {
        nextShieldAlarm = 0;
    } else if (t >= nextShieldAlarm) {
        nextShieldAlarm = t + ShieldAlarmEvery;
        KorvaneAudio::Play2D(SoundId::LowShield);
    }
}

/// One after the other, the first a while after the glass broke.
void DamageFx::DropPanels(float t)
{
    if (level.crack <= 0) {
        nextDrop = 0;
    } else if (t >= nextDrop) {
        if (nextDrop > 0) {
            dropped = dropped == Panel::Left ? Panel::Right : dropped == Panel::Right ? Panel::Radar : Panel::Left;
            dropEnd = t + Dice(1, 2);
            KorvaneAudio::Play2D(SoundId::StaticBurst, 0, 0.7f);
        }
        nextDrop = std::max(t, dropEnd) + Dice(1.5f, 3.5f);
    }
}

void DamageFx::Glitch(float t)
{
    glitchPower = level.glitch;
    glitchEnd = t + Dice(0.12f, 0.3f) + 0.15f * glitchPower;
    nextGlitch = glitchEnd + Dice(0.6f, 1.4f) * (4.5f - 3.2f * Clamp01(glitchPower));
    Tear(Round(2 + 3 * Clamp01(glitchPower)));
    KorvaneAudio::Play2D(SoundId::StaticBurst, 0, 0.45f + 0.4f * glitchPower);
}

/// Bands from a little below the middle downwards, none over another.
void DamageFx::Tear(int count)
{
    bands.clear();
    float y = 0.54f;
    for (int i = 0; i < count; ++i) {
        const float begin = y + Dice(0.01f, 0.36f / static_cast<float>(count));
        y = begin + Dice(0.012f, 0.032f);
        const float shift = Dice(0.018f, 0.055f);
        bands.emplace_back(begin, y, EffectRandom().Chance(0.5f) ? shift : -shift);
    }
}

void DamageFx::Preview(float hull)
{
    constexpr float Forever = 1000;
    const float t = Time::Now();
    level = Level(hull, false);
    beat = 0.5f;
    crack = level.crack;
    glitchPower = level.glitch;
    if (glitchPower <= 0)
        return;
    glitchEnd = t + Forever;
    Tear(crack > 0 ? 5 : 2);
    message = level.warning ? Critical : Damaged;
    messageAt = t;
}

void DamageFx::Apply(HoloCanvas& c)
{
    constexpr float FlickersBack = 0.25f, Slot = 0.1f;
    const float t = Time::Now();
    c.bands.clear();
    c.panels = Vec4{1};
    if (t < glitchEnd) {
        c.bands = bands;
        const float dimmed = 1 - 0.35f * glitchPower * Noise::Perlin(40 * t, 0);
        c.panels = {1, dimmed, dimmed, dimmed};
    }
    if (t < dropEnd && dropped != Panel::None) {
        const float left = dropEnd - t;
        c.panels[static_cast<int>(dropped)] = left < FlickersBack && std::fmod(left, Slot) < Slot / 2 ? 0.6f : 0.03f;
    }
}

void DamageFx::Draw(HoloCanvas& c, float linesEnd) const
{
    const float t = Time::Now();
    if (level.pulse > 0)
        c.EdgeGlow({1, 0.12f, 0.08f, 1},
                   level.pulse * (1.25f * (0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * beat)) + 0.25f));
    if (crack > 0)
        DrawCracks(c);
    if (t < glitchEnd)
        c.Static(0.1f * glitchPower);
    const float age = t - messageAt;
    if (age >= 0 && age < MessageSeconds) {
        const Vec2 at = c.Sheet(800, 200);
        c.TextPx({at.x, std::max(at.y, linesEnd + 20 * c.Scale())}, message, 20 * c.Scale(),
                 HoloCanvas::Fade(HoloCanvas::Red, Clamp01(MessageSeconds - age)), HoloCanvas::Align::Centre);
    }
}

/// They run on from piece to piece while they grow.
void DamageFx::DrawCracks(HoloCanvas& c) const
{
    const float scale = c.Scale();
    const Vec2 stretch{c.Width() / 1600, c.Height() / 900}, behind{2.5f * scale, 3 * scale};
    const Color edge{0.92f, 0.97f, 1, 0.75f * Clamp01(1.5f * crack)}, shadow{0.6f, 0.8f, 1, 0.25f * crack};
    for (const std::vector<Vec2>& line : Cracks)
        for (size_t i = 1; i < line.size(); ++i) {
            const float grown = crack * static_cast<float>(line.size() - 1) - static_cast<float>(i - 1);
            if (grown <= 0)
                break;
            const Vec2 from = line[i - 1] * stretch, to = glm::mix(from, line[i] * stretch, std::min(grown, 1.0f));
            c.LinePx(from, to, 1.5f * scale, edge);
            c.LinePx(from + behind, to + behind, 1, shadow);
        }
}

void DamageFx::DrawSignalLost(HoloCanvas& c, float age)
{
    constexpr float TextFrom = 0.15f, BlinkEvery = 0.16f, BlinkOn = 0.12f;
    c.Static(1);
    if (age >= TextFrom)
        c.TextPx(c.Centre(), "SIGNAL LOST", 46 * c.Scale(), {0.9f, 0.97f, 1, std::fmod(age, BlinkEvery) < BlinkOn ? 1 : 0.5f},
                 HoloCanvas::Align::Centre);
}

} // namespace Korvane::Gameplay
