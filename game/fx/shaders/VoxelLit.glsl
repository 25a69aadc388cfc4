//: lit
//: haze own
//: when _KvnHazeParams DUSK
//: when _KvnHallHaze HALL
//: when _KvnMist MIST
//: when _KvnWeather WEATHER
//: near _KvnWhite _KvnWhiteCount
//: value _BaseColor 1 1 1 1
//: value _EmissionColor 0 0 0 0
//: glow _EmissionScale 1
//: value _Heat 0
//: value _HeatWhite 0
// Everything made of voxels: worlds, wreckage, debris cubes and far silhouettes.
#ifndef CELLS // debris, which fills the picture after a shot at close range: only its heat tells it from plain cells
#define PLAIN
#endif
#include "Cells"
#include "VoxelPatterns"
#include "VoxelAir"

uniform vec4 _KvnWhite[8], _KvnWhiteLevel[8]; // centre and radius; brightness
uniform int _KvnWhiteCount;

#if defined(ON_PROCESSOR) && !defined(FOUND) // what has the corners tell it is small
Pass
#endif
vec4 Air; // its own light; the share that is left of the surface's
#ifndef PLAIN   // part of the level: its lamps may fail or go on alert, and blasts leave it white-hot
#ifndef FOUND
flat
#endif
Known vec2 Power; // what is left of a lamp's glow; how far its place is on alert
#endif

#ifdef VERTEX

void Vertex()
{
    PlaceCell();
#ifndef FOUND
    gl_Position = ToScreen(Place);
    Air = AirBetween(Place);
#ifndef PLAIN
    Power = PowerAt(Place);
#endif
#endif
}

#else

const vec3 Hot = vec3(3.2, 0.512, 0.064), WhiteHot = vec3(9.0, 7.4, 5.6);

/// White while it is hottest; then it cools over yellow and orange to a dark red.
vec3 Glowing(float heat) { return WhiteHot * pow(vec3(heat), vec3(1.6, 3.2, 5.5)); }

/// How white-hot blasts have left this place.
float WhiteHotness()
{
    float most = 0.0;
    for (int i = _KvnWhiteCount - 1; i >= 0; --i) { // down, as in `PowerAt`
        float near = clamp(1.0 - distance(Place, _KvnWhite[i].xyz) / _KvnWhite[i].w, 0.0, 1.0);
        most = max(most, near * (2.0 - near) * _KvnWhiteLevel[i].x);
    }
    return most;
}

vec4 Fragment()
{
    Cell cell = ReadCell();
#if defined(FOUND) || !defined(ON_PROCESSOR)
    Air = AirBetween(Place);
#endif
#if defined(FOUND) && !defined(PLAIN)
    Power = PowerAt(Place);
#endif
    uint grain = Hash(cell.place);
#if defined(HOT)
    cell.light = Molten(cell, Hot * (cell.heat * cell.heat));
#elif !defined(CELLS)
    cell.color *= _BaseColor.rgb;
    cell.light = Molten(cell, _EmissionColor.rgb);
#endif
#ifdef PLAIN
    cell.color *= cell.open;
#else
    cell.color *= _BaseColor.rgb;
    cell.light += Hot * (cell.heat * cell.heat);
    if ((cell.code & CrystalFlag) != 0u) {
        Crystal(cell);
    } else if ((cell.code & GlowFlag) != 0u) {
        Glow(cell, Dice(grain));
    } else {
        cell.color *= cell.open;
        cell.light = Molten(cell, cell.light);
    }
    float white = max(_Heat * _HeatWhite, WhiteHotness()), power = Powered(cell.code, Power.x);
    ApplyPattern(cell, cell.code & 7u, grain, Power.y);
    if ((cell.code & GlitchFlag) != 0u)
        cell.light *= Glitch(cell.place);
    cell.light = cell.light * (_EmissionScale * power) +
                 Molten(cell, _EmissionColor.rgb + Hot * (_Heat * _Heat * (1.0 - _HeatWhite))) + Glowing(white * (0.8 + 0.2 * Dice(grain).x));
#endif
    Wear(cell, grain);
    return vec4((Shade(cell.color, cell.normal, cell.metallic, cell.smoothness) + cell.light) * Air.w + Air.rgb, 1.0);
}

#endif
