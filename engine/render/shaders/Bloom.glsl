//: depth ignore
// What shines spreads its light: it is gathered into a small picture, that one into a smaller one, and what both say about a
// place is its glow.
uniform sampler2D Source, Wide;

#ifdef GATHER // the mean of a square of so many places a side, each of them the mean of four texels

vec3 Light(vec2 at)
{
    vec3 light = texture(Source, at).rgb;
#ifdef BRIGHT
    const float From = 0.9; // what is darker has no glow
    light = min(light, vec3(64.0));
    float most = max(light.r, max(light.g, light.b));
    light *= max(most - From, 0.0) / (most * (1.0 + most * 0.1) + 0.001); // a lone bright pixel must not flash
#endif
    return light;
}

vec4 Fragment()
{
    // All places lie where four texels meet, or some would count twice and others never: lights would blink as they move.
    vec2 size = vec2(textureSize(Source, 0)), texel = 1.0 / size;
    vec2 first = floor(Uv.xy * size + 0.5) - float(GATHER - 1);
    vec3 sum = vec3(0.0);
    for (int i = 0; i < GATHER * GATHER; ++i)
        sum += Light((first + 2.0 * vec2(i % GATHER, i / GATHER)) * texel);
    return vec4(sum / float(GATHER * GATHER), 1.0);
}

#else

/// The mean of four places around this one, a quarter turn apart, so many texels away.
vec3 Around(sampler2D from, vec2 offset)
{
    vec2 texel = 1.0 / vec2(textureSize(from, 0)), a = offset * texel, b = vec2(offset.y, -offset.x) * texel;
    return (texture(from, Uv.xy + a).rgb + texture(from, Uv.xy - a).rgb + texture(from, Uv.xy + b).rgb + texture(from, Uv.xy - b).rgb) * 0.25;
}

vec4 Fragment()
{
    vec3 near = texture(Source, Uv.xy).rgb * 1.2 + Around(Source, vec2(0.5, 1.5)) * 0.85;
    return vec4(near + Around(Wide, vec2(0.35)) * 0.92, 1.0);
}

#endif
