#include "game/pilot/Difficulty.h"

#include "engine/core/Settings.h"

#include <algorithm>
#include <string_view>

namespace Korvane::Gameplay::Difficulty {
namespace {

constexpr std::string_view Key = "korvane.difficulty";

} // namespace

DifficultyMode Current() { return static_cast<DifficultyMode>(std::clamp(Settings::GetInt(Key), 0, 2)); }
void SetCurrent(DifficultyMode mode) { Settings::SetInt(Key, static_cast<int>(mode)); }

float EnemyBoltSpeed(float baseSpeed, DifficultyMode mode)
{
    const float speed = mode == DifficultyMode::Hard     ? PlayerBoltSpeed
                        : mode == DifficultyMode::Medium ? (baseSpeed + PlayerBoltSpeed) / 2
                                                         : baseSpeed;
    return speed * EnemyBoltPace;
}

} // namespace Korvane::Gameplay::Difficulty
