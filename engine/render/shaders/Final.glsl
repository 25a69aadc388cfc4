//: depth ignore
// The finished picture: lens, bloom, curve, and a little noise where 8 bits would show bands.
// GLOW, SCALED and DISTORTED leave out what isn't needed: this runs for every pixel of the screen.
uniform sampler2D Source, Glow, Glare;
uniform vec2 Screen; // in pixels
uniform vec3 Lens;   // what the distortion multiplies its angle by, before and after; above 0: outward

flat Pass float Iris; // the share of light it lets through

#ifdef VERTEX

/// A shot that goes off before one's nose would leave nothing but white: the more of the picture is too bright, the
/// darker all of it gets. What glows in the distance changes nothing.
void Vertex()
{
    Uv.zw = Uv.xy * Screen;
    Iris = 1.0;
#ifdef GLOW
    const ivec2 Samples = ivec2(32, 18); // none lies further from its neighbours than the picture that it reads is blurred
    float glare = 0.0;
    for (int i = 0; i < Samples.x * Samples.y; ++i) {
        vec3 light = textureLod(Glare, (vec2(i % Samples.x, i / Samples.x) + 0.5) / vec2(Samples), 0.0).rgb;
        glare += sqrt(max(light.r, max(light.g, light.b))); // its area counts more than its strength
    }
    glare /= float(Samples.x * Samples.y);
    glare *= glare;
    Iris = 1.0 / (1.0 + 7.0 * glare / max(1.0 - 0.1 * glare, 0.05)); // undoes how the glow was flattened
#endif
}

#else

vec2 ThroughLens(vec2 at)
{
    vec2 from = at - 0.5;
    float far = max(length(from), 1e-6);
    float bent = Lens.z > 0.0 ? tan(far * Lens.x) / Lens.y : Lens.x * atan(far * Lens.y);
    return 0.5 + from * (bent / far);
}

vec4 Fragment()
{
#ifdef DISTORTED
    vec2 at = ThroughLens(Uv.xy);
#else
    vec2 at = Uv.xy;
#endif
#if defined(DISTORTED) || defined(SCALED)
    vec3 light = texture(Source, at).rgb;
#else
    vec3 light = texelFetch(Source, ivec2(Uv.zw), 0).rgb;
#endif
#ifdef GLOW
    light += texture(Glow, at).rgb * 0.22;
#endif
    float noise = fract(52.9829189 * fract(dot(Uv.zw, vec2(0.06711056, 0.00583715))));
    return vec4(Develop(light * Iris) + (noise - 0.5) * (1.0 / 255.0), 1.0);
}

#endif
