#pragma once
#include "game/common/Korvane.h"

#include <array>
#include <string>
#include <string_view>

/// Which sectors a probe has ever silenced. Stored on its own: it outlives every campaign.
namespace Korvane::Gameplay::ProbeCampaign {

inline constexpr std::array<std::string_view, 3> Sectors{"FACILITY", "FUSION VAULT", "CAVE"};
inline constexpr int Total = static_cast<int>(Sectors.size());

inline float LastNeutralizedTime = -100; ///< game time
inline std::string LastSector;

bool IsNeutralized(std::string_view sector);
int NeutralizedCount();
void Neutralize(const std::string& sector);
void ResetAll();
void ResetStatics();

} // namespace Korvane::Gameplay::ProbeCampaign
