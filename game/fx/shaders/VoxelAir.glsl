// The air between the eye and a voxel surface: the scene's haze, the dusk that lies over open ground, the vapour of one great
// hall, and the mist that creeps over the hive's floors.

#ifdef DUSK
uniform vec4 _KvnHazeColor, _KvnHazeSun; // away from the sun, and toward it
uniform vec4 _KvnHazeParams;             // density; how fast it thins out with height; where it lies; how narrow the sun's glow is
uniform vec4 _KvnSunDir;
#define Far _KvnHazeColor
#define Tinted _KvnHazeSun
#elif defined(HALL)
uniform vec4 _KvnHallMin, _KvnHallMax;   // a box; the distances where its vapour begins and is thickest
uniform vec4 _KvnHallHaze;               // colour and most
#define Far Haze
#define Tinted _KvnHallHaze
#elif defined(MIST)
uniform vec4 _KvnMist;                    // colour and most
uniform vec4 _KvnMistSlope, _KvnMistPool; // of a place: 0 at the mist's surface, 1 where it is thickest
#define Far Haze
#define Tinted _KvnMist
#else
#define Far Haze
#define Tinted Haze
#endif

/// The share that is left of a surface's own light, and how much of the rest has the second colour.
vec2 Thickness(vec3 place)
{
    float left = ThroughHaze(place);
#ifdef DUSK
    // The thickness of air whose density falls with height, over the whole way.
    vec3 way = place - Eye.xyz;
    float far = max(length(way), 0.001), rise = _KvnHazeParams.y * way.y;
    float thickness = _KvnHazeParams.x * far * exp(-_KvnHazeParams.y * max(Eye.y - _KvnHazeParams.z, 0.0));
    thickness *= abs(rise) > 0.001 ? (1.0 - exp(-rise)) / rise : 1.0;
    return vec2(left * exp(-thickness), pow(max(dot(way, _KvnSunDir.xyz) / far, 0.0), max(_KvnHazeParams.w, 1.0)));
#elif defined(HALL)
    bool inside = all(greaterThan(place, _KvnHallMin.xyz)) && all(lessThan(place, _KvnHallMax.xyz));
    float vapour = inside ? _KvnHallHaze.a * smoothstep(_KvnHallMin.w, _KvnHallMax.w, length(place - Eye.xyz)) : 0.0;
    return vec2(left * (1.0 - vapour), vapour / max(vapour + 1.0 - left, 0.001));
#elif defined(MIST)
    const float Near = 2.0, Whole = 14.0; // metres: one sees what one is about to touch
    vec4 at = vec4(place, 1.0);
    float swell = 0.14 * sin(place.x * 0.35 + Eye.w * 0.4) + 0.14 * sin(place.z * 0.27 - Eye.w * 0.3);
    float depth = clamp(max(dot(at, _KvnMistSlope), dot(at, _KvnMistPool)) + swell, 0.0, 1.0);
    float vapour = _KvnMist.a * depth * (2.0 - depth) * clamp((length(place - Eye.xyz) - Near) / Whole, 0.0, 1.0);
    return vec2(left * (1.0 - vapour), vapour / max(vapour + 1.0 - left, 0.001));
#else
    return vec2(left, 0.0);
#endif
}

/// The air's own light, and the share that is left of the surface's.
vec4 AirBetween(vec3 place)
{
    vec2 air = Thickness(place);
    return vec4(mix(Far.rgb, Tinted.rgb, air.y) * (1.0 - air.x), air.x);
}
