//: value _FogColor 0.115 0.026 0.012 1
//: value _Brightness 1.48
//: value _KvnSunDir 0 1 0 0
// The sky over the floating city: night above, a band of dusk, and far below a deck of cloud in which embers glow.
float Billow(vec2 at) { return sin(at.x + 1.7 * sin(at.y * 0.6)) * sin(at.y * 1.3 + 1.1 * sin(at.x * 0.8)); }

vec4 Fragment()
{
    vec3 way = normalize(Place - Eye.xyz);
    float height = way.y, toSun = max(dot(way, _KvnSunDir.xyz), 0.0);
    vec3 night = vec3(0.006, 0.009, 0.02), dusk = _FogColor.rgb;
    vec3 sky = mix(night, dusk, exp2(-7.0 * max(height, 0.0)));

    float down = max(-height, 0.0);
    if (down > 0.002) {
        vec2 deck = way.xz / (down + 0.05);
        float cloud = 0.5 + 0.3 * Billow(deck * 1.3) + 0.2 * Billow(deck * 3.1 + 2.0);
        float ember = smoothstep(0.72, 1.0, cloud) * smoothstep(0.02, 0.3, down);
        sky = dusk * (0.75 + 0.5 * cloud) + vec3(1.1, 0.32, 0.06) * ember * 0.5;
    } else {
        vec2 sheet = way.xz / (height + 0.1);
        float bands = smoothstep(0.2, 1.0, Billow(sheet * 0.9)) * exp2(-4.0 * height);
        sky += dusk * bands * (0.5 + toSun);
    }
    float glare = toSun * toSun;
    glare *= glare;
    sky += vec3(0.5, 0.32, 0.2) * (0.12 * glare + 0.5 * glare * glare * glare * glare);

    vec3 cell = floor(way * 210.0);
    float star = fract(sin(dot(cell, vec3(12.9898, 78.233, 37.719))) * 43758.5453);
    sky += step(0.997, star) * (star - 0.997) * 160.0 * smoothstep(0.05, 0.5, height) * vec3(0.8, 0.9, 1.0);
    return vec4(sky * _Brightness, 1.0);
}
