//: queue transparent
//: cull nothing
//: soft 0.5
//: haze own
//: value _Tint 1 1 1 1
//: value _Mode 0
//: value _Seed 0
//: value _Age 0
//: value _Power 1
// The boards of a staged blast: a fireball that cools from white over orange to soot, a thin shock ring, a star of light, a
// round glow.
#ifdef VERTEX

/// Where in the picture of puffs a corner lies, for a puff that is turned and scaled on the board.
vec2 Puff(vec2 at, float turn, float size, float tile)
{
    float c = cos(turn) / size, s = sin(turn) / size;
    at = vec2(at.x * c - at.y * s, at.x * s + at.y * c) * 0.5 + 0.5;
    return (at + mod(floor(vec2(tile, tile * 0.5)), 2.0)) * 0.5;
}

void Vertex()
{
    vec2 at = Uv.xy * 2.0 - 1.0;
    Uv1 = vec4(Puff(at, _Seed + _Age * 0.5, 0.82 + _Age * 0.15, floor(_Seed)), Puff(at, -_Seed - _Age * 0.4, 0.95, floor(_Seed * 3.7)));
    Uv = vec4(at, ThroughHaze(Place), 0.0);
    gl_Position = ToScreen(Place);
}

#else
#include "Fire"

uniform sampler2D _Puffs;

/// Light that covers what lies behind as much as wanted, or not at all.
vec4 Shine(vec3 light, float cover)
{
    cover = max(cover, 0.002);
    return vec4(light * (Uv.z / cover), cover);
}

vec4 Fireball(float inside)
{
    vec4 a = texture(_Puffs, Uv1.xy), b = texture(_Puffs, Uv1.zw);
    float cool = 1.0 - _Age, gone = smoothstep(0.4, 1.0, _Age);
    float cover = clamp((a.a * (0.35 + 0.65 * b.a) * min(inside * 8.0, 1.0) - gone) / (1.0 - gone + 0.05), 0.0, 1.0);
    float heat = (a.z * (0.4 + b.z) * 1.3 + 0.1) * cool + max(1.0 - _Age * 4.0, 0.0) * 0.8;
    vec3 color = mix(vec3(0.5, 0.12, 1.0), vec3(1.0, 0.36, 0.06), _Tint.a);
    return Shine((Burning(color, heat) * 7.0 * _Power + 0.012) * cover, cover);
}

vec4 Fragment()
{
    float far = length(Uv.xy), inside = max(1.0 - far, 0.0), light;
    if (_Mode < 0.5)
        return Fireball(inside);
    if (_Mode < 1.5) {
        float off = far - 0.93, line = max(1.0 - abs(off) * mix(12.0, 30.0, _Age), 0.0), wake = max(1.0 - max(-off, off * 14.0) * 3.0, 0.0);
        light = line * line + wake * wake * 0.04;
    } else if (_Mode < 2.5) {
        vec2 ray = 0.016 / (abs(Uv.yx) + 0.016);
        light = inside * inside * (dot(ray * ray, vec2(0.8, 0.35)) + 0.05 / (far * far + 0.03));
    } else
        light = inside * inside * 0.1 / (far * far + 0.1);
    return Shine(_Tint.rgb * (light * _Power), 0.0);
}
#endif
