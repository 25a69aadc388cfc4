//: depth ignore
// What shines spreads its light: brightness is gathered into ever smaller pictures and added back on the way up.
uniform sampler2D Source;
uniform vec4 Step; // to the sampled neighbours, in shares of the picture; threshold; strength

vec3 Bright(vec2 at)
{
    vec3 light = min(texture(Source, at).rgb, vec3(64.0));
#if PASS == 0
    float most = max(light.r, max(light.g, light.b));
    light *= max(most - Step.z, 0.0) / (most * (1.0 + most * 0.1) + 0.001); // a lone bright pixel must not flash
#endif
    return light;
}

vec4 Fragment()
{
    vec2 at = Uv.xy;
    vec3 sum = Bright(at - Step.xy) + Bright(at + Step.xy) + Bright(at + vec2(Step.x, -Step.y)) + Bright(at + vec2(-Step.x, Step.y));
    return vec4(sum * (0.25 * Step.w), 1.0);
}
