//: queue overlay
//: cull nothing
//: value _White 0
//: value _Black 0
//: value _Static 0
//: value _Seed 0
// The last that comes from a lost craft: a picture burnt white, then the snow of an empty channel, 240 lines high.
float Noise(vec2 at) { return fract(sin(dot(at, vec2(12.9898, 78.233)) + _Seed * 5.31) * 43758.5453); }

vec4 Fragment()
{
    vec2 grain = floor(gl_FragCoord.xy * Pixels.w * vec2(160.0, 240.0)); // twice as wide as high
    float torn = step(0.93, Noise(vec2(floor(grain.y / 6.0), 1.0)));      // some lines slip and shine
    float snow = Noise(grain + vec2(torn * 31.0, 0.0)), band = fract(grain.y / 240.0 + _Seed * 0.37);
    float light = snow * snow * (0.35 + 0.4 * torn + 0.35 * smoothstep(0.75, 1.0, band)) * _Static;
    return vec4(mix(vec3(0.78, 0.88, 1.0) * light, vec3(1.0), _White), max(_White, _Black));
}
