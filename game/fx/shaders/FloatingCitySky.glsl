//: value _FogColor 0.115 0.026 0.012 1
//: value _Brightness 1.48
//: value _KvnSunDir 0 1 0 0
// The sky over the floating city: night above, a band of dusk, and far below a deck of burning clouds. The deck has a height, so
// that it passes by as one flies, and its embers glow where it is thin.
const float DeckHeight = -230.0, BillowSize = 260.0; // metres

float Dice(ivec2 at)
{
    uint h = uint(at.x) * 0x9E3779B1u ^ uint(at.y) * 0x85EBCA77u;
    h = (h ^ h >> 15u) * 0x2C1B3C6Du;
    return float(h >> 8u) * (1.0 / 16777216.0);
}

/// Its height from 0 to 1, and how steeply it rises along both axes.
vec3 Noise(vec2 at)
{
    vec2 corner = floor(at), into = at - corner, steep = 6.0 * into * (1.0 - into);
    into *= into * (3.0 - 2.0 * into);
    ivec2 from = ivec2(corner);
    float a = Dice(from), b = Dice(from + ivec2(1, 0)), c = Dice(from + ivec2(0, 1)), d = Dice(from + ivec2(1, 1));
    float low = mix(a, b, into.x), high = mix(c, d, into.x);
    return vec3(mix(low, high, into.y), steep * vec2(mix(b - a, d - c, into.y), high - low));
}

/// Clouds with round tops and creases between them.
vec3 Deck(vec2 at, float far, vec3 large, vec3 small, vec3 dusk)
{
    float near = 1.0 / (1.0 + far * 0.0012), crease = small.x * 2.0 - 1.0;
    float shape = large.x * 0.62 + abs(crease) * 0.38, grain = Noise(at * 6.1 + 3.0).x, fine = Noise(at * 15.0 - Eye.w * 0.03).x;
    float calm = smoothstep(0.2, 0.6, Noise(at * 0.27 + 11.0).x); // wide stretches hardly burn
    float height = shape + near * (0.22 * grain + 0.11 * fine - 0.16) + 0.24 * calm;
    vec2 rise = large.yz * 0.62 + small.yz * (clamp(crease * 3.0, -1.0, 1.0) * 1.75);
    float awayFromSun = dot(rise, normalize(_KvnSunDir.xz + vec2(0.001))); // such slopes lie in shadow
    float lit = clamp(0.5 - 0.26 * awayFromSun + near * ((grain - 0.5) * 0.9 + (fine - 0.5) * 0.5), 0.0, 1.6);
    float thin = smoothstep(0.36, 0.08, height + 0.16 * near * (fine - 0.5));
    float breath = 0.75 + 0.25 * sin(Eye.w * 0.7 + 9.0 * grain + 4.0 * shape);
    vec3 cloud = dusk * (0.2 + 0.5 * height) + vec3(0.15, 0.052, 0.034) * lit * (0.25 + height);
    vec3 ember = vec3(0.62, 0.125, 0.018) * (thin * breath) + vec3(1.1, 0.42, 0.09) * (thin * thin * thin * fine);
    return mix(dusk, cloud + ember, exp2(-far * 0.00042));
}

vec4 Fragment()
{
    vec3 way = normalize(Place - Eye.xyz);
    float height = max(way.y, 0.0), toSun = max(dot(way, _KvnSunDir.xyz), 0.0), far = (Eye.y - DeckHeight) / -way.y;
    vec3 dusk = _FogColor.rgb;
    // A processor works out both the deck and the sky for every pixel: they share what noise they can.
    bool below = way.y < -0.004;
    vec2 at = below ? (Eye.xz + way.xz * far) / BillowSize + Eye.w * vec2(0.004, 0.0015) : way.xz / (height + 0.12) * vec2(1.1, 2.3);
    vec3 large = Noise(at), small = Noise(below ? at * 2.3 + 7.1 : at * 2.7 + 5.0);
    if (below)
        return vec4(Deck(at, far, large, small, dusk) * _Brightness, 1.0);

    vec3 sky = mix(vec3(0.006, 0.009, 0.02), dusk, exp2(-7.0 * height));
    float veil = smoothstep(0.45, 0.95, large.x * 0.6 + small.x * 0.4) * smoothstep(0.0, 0.07, height); // none at the horizon
    sky += (dusk * (0.6 + toSun) + vec3(0.03, 0.012, 0.02)) * (veil * exp2(-3.5 * height));
    float glare = toSun * toSun;
    glare *= glare;
    sky += vec3(0.5, 0.32, 0.2) * (0.12 * glare + 0.5 * glare * glare * glare * glare);

    vec3 grid = way * 170.0, cell = floor(grid), off = grid - cell - 0.5;
    float star = fract(sin(dot(cell, vec3(12.9898, 78.233, 37.719))) * 43758.5453);
    sky += step(0.9965, star) * (star - 0.9965) * 420.0 * max(0.16 - dot(off, off), 0.0) * smoothstep(0.08, 0.5, height) *
           vec3(0.8, 0.9, 1.0) * 4.0;
    return vec4(sky * _Brightness, 1.0);
}
