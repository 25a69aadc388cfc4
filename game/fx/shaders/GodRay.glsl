//: queue additive
//: cull front
//: soft 0.5
//: value _Color 1 1 1 1
//: value _Intensity 1
//: value _Streaks 0
//: value _Glow 0
//: value _Opening 0 0 0 0
//: value _Run 0 -1 0 0
//: value _HalfX 1
//: value _HalfZ 1
//: value _Round 0
// Light in dusty air: as much as the eye's ray crosses of the shaft, up to what is solid. The tube only says where to look.
// _Opening: its middle, and how much wider the far end is; _Run: the way to there. _Streaks: how many lie side by side in it,
// wherever one looks from; _Glow: how much brighter it is below the opening.
#ifdef VERTEX

void Vertex()
{
    Uv1 = vec4(Place, 0.0);
    gl_Position = ToScreen(Place);
    Place = Eye.xyz; // not the tube's wall meets solid things, but the light inside
}

#else

const float Steps = 6.0;

/// Cuts from a stretch of the ray what lies on the wrong side of a plane: the side where `at + way * distance` is below 0.
void Cut(inout vec2 stretch, float at, float way)
{
    way = abs(way) < 1e-5 ? 1e-5 : way;
    float meets = -at / way;
    if (way > 0.0)
        stretch.x = max(stretch.x, meets);
    else
        stretch.y = min(stretch.y, meets);
}

/// Light that is left between the streaks, seen along a ray that passes a shaft so wide.
float Streaks(vec3 from, vec3 ray, float halfWidth)
{
    vec3 across = cross(normalize(_Run.xyz), ray);
    float aside = dot(from, across) / ((length(across) + 0.05) * halfWidth);
    float wave = sin(3.14159 * _Streaks * aside + 1.7 * sin(4.0 * aside + Eye.w * 0.13));
    return 1.0 - min(_Streaks, 1.0) * (0.3 + 0.3 * wave);
}

vec4 Fragment()
{
    // Along the ray, everything about the shaft changes evenly: how far down a place is, its distance from the axis, the width.
    vec3 ray = normalize(Uv1.xyz - Eye.xyz), from = Eye.xyz - _Opening.xyz;
    float down = from.y / _Run.y, downBy = ray.y / _Run.y, wide = 1.0 + _Opening.w * down, wideBy = _Opening.w * downBy;
    vec2 off = (from.xz - _Run.xz * down) / vec2(_HalfX, _HalfZ), offBy = (ray.xz - _Run.xz * downBy) / vec2(_HalfX, _HalfZ);
    vec2 stretch = vec2(0.0, 10000.0);
    Cut(stretch, down, downBy);
    Cut(stretch, 1.0 - down, -downBy);
    Cut(stretch, wide - off.x, wideBy - offBy.x);
    Cut(stretch, wide + off.x, wideBy + offBy.x);
    Cut(stretch, wide - off.y, wideBy - offBy.y);
    Cut(stretch, wide + off.y, wideBy + offBy.y);
    stretch.y = min(stretch.y, Ahead(texelFetch(SceneDepth, ivec2(gl_FragCoord.xy) * 2, 0).r) / dot(ray, EyeForward.xyz));
    if (stretch.y <= stretch.x) // nothing of it is seen, and far outside of it the sums below overflow
        return vec4(0.0);

    float each = (stretch.y - stretch.x) / Steps, light = 0.0;
    float at = stretch.x + each * fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    for (float i = 0.0; i < Steps; ++i, at += each) {
        float depth = down + downBy * at, left = clamp(1.0 - depth, 0.0, 1.0);
        vec2 place = (off + offBy * at) / (wide + wideBy * at), inside = max(1.0 - place * place, 0.0);
        float thick = mix(inside.x * inside.y, max(inside.x + inside.y - 1.0, 0.0), _Round);
        float clear = min(at * 0.1, 1.0); // a viewer within it still sees the hall
        light += clear * thick * left * left * (1.0 + _Glow * exp2(depth * -12.0));
    }
    float width = _HalfX + _HalfZ, halfWidth = 0.5 * width * (wide + wideBy * 0.5 * (stretch.x + stretch.y));
    light *= each / width * Streaks(from, ray, halfWidth);
    return vec4(_Color.rgb * (_Intensity * light * 1.4 / (1.0 + light)), _Color.a); // along a shaft, it never hides what lies there
}
#endif
