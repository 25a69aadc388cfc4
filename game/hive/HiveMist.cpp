#include "game/hive/HiveMist.h"

#include "engine/core/Math.h"
#include "engine/render/ShaderValues.h"

namespace Korvane::Monuments {

void HiveMist::Enabled()
{
    // The tunnels wind down at an even slope along z, their floors beside one plane; only the last chamber lies level.
    constexpr float Slope = 0.4f, FloorAtEntry = 38, Thickness = 3.5f, Pool = 3, Depth = 8; // metres
    ShaderGlobals().Set("_KvnMist", Vec4{0.042f, 0.088f, 0.036f, 0.75f});
    ShaderGlobals().Set("_KvnMistSlope", Vec4{0, -1, -Slope, FloorAtEntry + Thickness} / Thickness);
    ShaderGlobals().Set("_KvnMistPool", Vec4{0, -1, 0, Pool} / Depth);
}

void HiveMist::ResetStatics()
{
    for (const char* value : {"_KvnMist", "_KvnMistSlope", "_KvnMistPool"})
        ShaderGlobals().Set(value, Vec4{0});
}

} // namespace Korvane::Monuments
