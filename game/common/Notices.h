#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

/// Short lines that tell the pilot what just happened. Anyone may post one; the radar shows them.
namespace Korvane::Notices {

struct Notice {
    std::string label;
    Color col;
    float since;            ///< unscaled
    float Strength() const; ///< fades out at its end
};
inline constexpr float Seconds = 2.6f;
inline constexpr size_t Most = 3;

void Post(const std::string& label, Color col);
const std::vector<Notice>& Current(); ///< newest first; those that still show
void Reset();

} // namespace Korvane::Notices
