//: lit
//: haze own
//: when _KvnHazeParams DUSK
//: when _KvnHallHaze HALL
//: when _KvnWeather WEATHER
//: near _KvnWhite _KvnWhiteCount
//: value _BaseColor 1 1 1 1
//: value _EmissionColor 0 0 0 0
//: value _EmissionScale 1
//: value _Heat 0
//: value _HeatWhite 0
// Everything made of voxels: worlds, wreckage, debris cubes and far silhouettes.
#include "Cells"
#include "VoxelPatterns"
#include "VoxelAir"

uniform vec4 _KvnWhite[8], _KvnWhiteLevel[8]; // centre and radius; brightness
uniform int _KvnWhiteCount;

Pass vec2 Air;
#if defined(CELLS) && !defined(PLAIN)
#define WIRED                // part of the level: its lamps may fail or go on alert, and blasts leave it white-hot
flat Pass vec2 Power;        // of a lamp's glow, 1 when all is well; how far its place is on alert
#else
const vec2 Power = vec2(1.0, 0.0);
#endif

#ifdef VERTEX

void Vertex()
{
    ReadCell();
    gl_Position = ToScreen(Place);
    Air = AirBetween(Place);
#ifdef WIRED
    Power = PowerAt(Place, CellCode());
#endif
}

#else

const vec3 Hot = vec3(3.2, 0.512, 0.064), WhiteHot = vec3(9.0, 7.4, 5.6);

/// How white-hot blasts have left this place.
float WhiteHotness()
{
    float most = 0.0;
    for (int i = 0; i < _KvnWhiteCount; ++i) {
        float near = clamp(1.0 - distance(Place, _KvnWhite[i].xyz) / _KvnWhite[i].w, 0.0, 1.0);
        most = max(most, near * (2.0 - near) * _KvnWhiteLevel[i].x);
    }
    return most;
}

vec4 Fragment()
{
    VoxelSurface s;
    s.color = Tint.rgb;
    s.glow = vec3(0.0);
    s.smoothness = CellSmoothness();
    s.metallic = CellMetallic();
    s.cell = ivec3(floor(CellPlace));
    s.inCell = CellPlace - vec3(s.cell);
    s.normal = CellNormal();
    uint grain = Hash(s.cell);

#ifndef PLAIN
    uint code = CellCode();
    s.color *= _BaseColor.rgb;
    s.glow = CellEmission();
    if ((code & CrystalFlag) != 0u)
        Crystal(s);
    else if ((code & GlowFlag) != 0u)
        Glow(s, Dice(grain));
    else
        s.glow = Molten(s, s.glow);
    ApplyPattern(s, code & 7u, grain, Power.y);
    if ((code & GlitchFlag) != 0u)
        s.glow *= Glitch(s.cell);
    float white = _Heat * _HeatWhite;
#ifdef WIRED
    white = max(white, WhiteHotness());
#endif
    s.glow = s.glow * (_EmissionScale * Power.x) + Molten(s, _EmissionColor.rgb + Hot * (_Heat * _Heat * (1.0 - _HeatWhite))) + WhiteHot * (white * white);
#endif

    Wear(s, grain, CellJitter(), CellWeathering());
    return vec4(ThroughAir(Shade(s.color, s.normal, s.metallic, s.smoothness) + s.glow, Air), 1.0);
}

#endif
