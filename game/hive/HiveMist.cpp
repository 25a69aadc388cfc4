#include "game/hive/HiveMist.h"

#include "engine/core/Math.h"
#include "engine/render/ShaderValues.h"

namespace Korvane::Monuments {

void HiveMist::Enabled()
{
    // The tunnels wind down at an even slope along z, their floors beside one plane; only the last chamber lies level.
    constexpr float Slope = 0.4f, FloorAtEntry = 38, Pool = -5.5f, Thickness = 3.5f; // metres
    ShaderGlobals().Set("_KvnMist", Vec4{0.05f, 0.085f, 0.045f, 0.8f});
    ShaderGlobals().Set("_KvnMistSlope", Vec4{0, -1, -Slope, FloorAtEntry + Thickness} / Thickness);
    ShaderGlobals().Set("_KvnMistPool", Vec4{0, -1, 0, Pool + Thickness} / Thickness);
}

void HiveMist::ResetStatics() { ShaderGlobals().Set("_KvnMist", Vec4{0}); }

} // namespace Korvane::Monuments
