// The air between the eye and a voxel surface: the scene's haze, the dusk that lies over open ground, and the vapour of
// one great hall.

uniform vec4 _KvnHazeColor, _KvnHazeSun; // away from the sun, and toward it
uniform vec4 _KvnHazeParams;             // density; how fast it thins out with height; where it lies; how narrow the sun's glow is
uniform vec4 _KvnSunDir;
uniform vec4 _KvnHallMin, _KvnHallMax;   // a box; the distances where its vapour begins and is thickest
uniform vec4 _KvnHallHaze;               // colour and most

/// Light that the air adds, and the share of what lies behind that is left.
vec4 AirBetween(vec3 place)
{
    vec3 way = place - Eye.xyz;
    float far = length(way), left = ThroughHaze(place);
    vec4 air = vec4(Haze.rgb * (1.0 - left), left);

    if (_KvnHazeParams.x > 0.0) {
        // The thickness of air whose density falls with height, over the whole way.
        float thin = _KvnHazeParams.y, rise = thin * way.y;
        float atEye = exp(-thin * max(Eye.y - _KvnHazeParams.z, 0.0));
        float thickness = _KvnHazeParams.x * far * atEye * (abs(rise) > 0.001 ? (1.0 - exp(-rise)) / rise : 1.0);
        float toSun = pow(max(dot(way, _KvnSunDir.xyz) / max(far, 0.001), 0.0), max(_KvnHazeParams.w, 1.0));
        left = exp(-thickness);
        air = vec4(air.rgb * left + mix(_KvnHazeColor.rgb, _KvnHazeSun.rgb, toSun) * (1.0 - left), air.a * left);
    }
    if (_KvnHallHaze.a > 0.0 && all(greaterThan(place, _KvnHallMin.xyz)) && all(lessThan(place, _KvnHallMax.xyz))) {
        left = 1.0 - _KvnHallHaze.a * smoothstep(_KvnHallMin.w, _KvnHallMax.w, far);
        air = vec4(air.rgb * left + _KvnHallHaze.rgb * (1.0 - left), air.a * left);
    }
    return air;
}
