//: depth ignore
// What shines spreads its light: it is gathered into a small picture, that one into a smaller one, and what both say about a
// place is its glow.
uniform sampler2D Source, Wide;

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

#if defined(HALF) // a mean of the texels whose middles lie in this pixel: a narrow lamp fills but one of them

vec4 Fragment()
{
    vec2 size = vec2(textureSize(Source, 0)), middle = Uv.xy * size, reach = 0.5 * middle / gl_FragCoord.xy;
    ivec2 first = ivec2(middle - reach + 0.5), end = ivec2(middle + reach + 0.5);
    vec3 sum = vec3(0.0);
    for (int y = first.y; y < end.y; ++y)
        for (int x = first.x; x < end.x; ++x)
            sum += Light((vec2(x, y) + 0.5) / size);
    return vec4(sum / (4.0 * reach.x * reach.y), 1.0);
}

#elif defined(GATHER) // a mean of a square of so many places a side, each of them the mean of four texels

vec4 Fragment()
{
    // All places lie where four texels meet, or some would count twice and others never: lights would blink as they move.
    vec2 size = vec2(textureSize(Source, 0)), texel = 1.0 / size, middle = Uv.xy * size;
    vec2 first = floor(middle + 0.5) - float(GATHER - 1);
    vec4 sum = vec4(0.0);
    for (int i = 0; i < GATHER * GATHER; ++i) {
        vec2 at = first + 2.0 * vec2(i % GATHER, i / GATHER);
#ifdef BRIGHT
        sum += vec4(Light(at * texel), 1.0);
#else // what is near counts more: a glow is round and lies about its light
        vec2 near = 1.0 - abs(at - middle) / (float(GATHER) + 0.5);
        vec2 seen = clamp(min(at, size - at) + 0.5, 0.0, 1.0); // what lies beyond the edge is no copy of what lies on it
        sum += vec4(Light(at * texel) * (seen.x * seen.y), 1.0) * (near.x * near.y);
#endif
    }
    return vec4(sum.rgb / sum.a, 1.0);
}

#else

/// A soft disc, five texels wide: each look but the middle one lies between texels.
vec3 Disc(sampler2D from)
{
    vec2 apart = 4.0 / 3.0 / vec2(textureSize(from, 0));
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 9; ++i)
        sum += texture(from, Uv.xy + apart * vec2(i % 3 - 1, i / 3 - 1)).rgb;
    return sum / 9.0;
}

/// Without the corners and ridges that a mere mean of the nearest texels has.
vec3 Smooth(sampler2D from)
{
    vec2 size = vec2(textureSize(from, 0)), place = Uv.xy * size - 0.5, f = fract(place), g = 1.0 - f;
    vec2 last = f * f * f / 6.0, first = g * g * g / 6.0;
    vec2 after = 2.0 / 3.0 - g * g + 0.5 * g * g * g + last, before = 1.0 - after; // shares of the two looks each way
    vec2 a = (place - f - 0.5 + (before - first) / before) / size, b = (place - f + 1.5 + last / after) / size;
    return (texture(from, a).rgb * before.x + texture(from, vec2(b.x, a.y)).rgb * after.x) * before.y +
           (texture(from, vec2(a.x, b.y)).rgb * before.x + texture(from, b).rgb * after.x) * after.y;
}

vec4 Fragment() { return vec4(texture(Source, Uv.xy).rgb * 0.9 + Disc(Source) * 0.95 + Smooth(Wide) * 1.12, 1.0); }

#endif
