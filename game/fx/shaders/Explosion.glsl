//: queue transparent
//: cull nothing
//: soft 0.5
//: value _Tint 1 1 1 1
//: value _Mode 0
//: value _Seed 0
//: value _Age 0
//: value _Power 1
// The boards of a staged blast: a fireball that cools from white over orange to soot, a thin shock ring, a star of light, a
// round glow.
uniform sampler2D _Puffs;

/// Light that covers what lies behind as much as wanted, or not at all.
vec4 Shine(vec3 light, float cover)
{
    cover = max(cover, 0.002);
    return vec4(light / cover, cover);
}

vec4 Puff(vec2 at, float turn, float size, float tile)
{
    float c = cos(turn) / size, s = sin(turn) / size;
    at = clamp(vec2(at.x * c - at.y * s, at.x * s + at.y * c) * 0.5 + 0.5, 0.01, 0.99);
    return texture(_Puffs, (at + vec2(mod(tile, 2.0), mod(floor(tile * 0.5), 2.0))) * 0.5);
}

vec4 Fireball(vec2 at)
{
    vec4 a = Puff(at, _Seed + _Age * 0.5, 0.82 + _Age * 0.15, floor(_Seed)), b = Puff(at, -_Seed - _Age * 0.4, 0.95, floor(_Seed * 3.7));
    float cool = 1.0 - _Age, gone = smoothstep(0.4, 1.0, _Age);
    float cover = clamp((a.a * (0.35 + 0.65 * b.a) - gone) / (1.0 - gone + 0.05), 0.0, 1.0);
    float heat = (a.z * 0.8 + b.z * 0.6 + 0.5 * cool * cool) * cool * _Power;
    vec3 warm = vec3(1.0, 0.2 + 0.4 * heat, 0.02 + 0.3 * heat * heat), cold = vec3(0.45 + 0.2 * heat, 0.1 + 0.3 * heat * heat, 1.0);
    vec3 light = mix(cold, warm, _Tint.a) * (heat * heat * 7.0) + 0.012;
    return Shine(light * cover, cover);
}

vec4 Fragment()
{
    vec2 at = Uv.xy * 2.0 - 1.0;
    if (_Mode < 0.5)
        return Fireball(at);
    float far = length(at), inside = max(1.0 - far, 0.0), light;
    if (_Mode < 1.5) {
        float thin = mix(9.0, 26.0, _Age), off = far - 0.93;
        light = max(1.0 - abs(off) * thin, 0.0) + max(1.0 - max(-off, off * 14.0) * 3.0, 0.0) * 0.15;
        light *= light;
    } else if (_Mode < 2.5) {
        vec2 ray = 0.016 / (abs(at.yx) + 0.016);
        light = inside * inside * (dot(ray * ray, vec2(0.8, 0.35)) + 0.05 / (far * far + 0.03));
    } else
        light = inside * inside * (0.4 + 0.6 * inside);
    return Shine(_Tint.rgb * (light * _Power), 0.0);
}
