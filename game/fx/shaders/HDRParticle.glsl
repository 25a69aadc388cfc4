//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
// A soft bright dot: a spark, hottest at its head, that goes red before it dies; or, on a board, the burst of light in the
// middle of a blast.
#ifdef VERTEX

void Vertex()
{
#ifdef SPRITE
    float widest = 0.006 * length(Normal); // a spark that passes close by stays a spark
    Place -= Uv1.xyz * ((Uv.x * 2.0 - 1.0) * max(1.0 - widest * inversesqrt(dot(Uv1.xyz, Uv1.xyz)), 0.0));
#endif
    gl_Position = ToScreen(Place);
}

#else

vec4 Fragment()
{
    vec2 from = Uv.xy * 2.0 - 1.0;
    float squared = dot(from, from), inside = max(1.0 - squared, 0.0);
#ifdef SPRITE
    float across = 1.0 - from.x * from.x, core = across * across * across * inside * (0.25 + 0.75 * Uv.y), fresh = 1.0 - Uv.z;
    vec3 light = Tint.rgb * mix(vec3(1.0), Tint.rgb, Uv.z) * core + core * core * core * fresh * fresh;
#else
    vec2 ray = 0.012 / (abs(from.yx) + 0.012);
    vec3 light = Tint.rgb * (inside * inside * (0.02 / (squared + 0.02) + 0.25 * dot(ray, ray)));
#endif
    return vec4(_Color.rgb * light * _Intensity, _Color.a * Tint.a);
}
#endif
