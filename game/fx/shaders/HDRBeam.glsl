//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
//: value _Falloff 2
//: value _Flicker 0
// A beam of light: white-hot along its centre, soft at the edge, never quite still.
vec4 Fragment()
{
    float core = pow(max(1.0 - FromLine(), 0.0), _Falloff);
    float flicker = 1.0 - _Flicker * (0.5 + 0.5 * sin(Eye.w * 71.0 + Uv.x * 23.0) * sin(Eye.w * 37.0));
    vec3 light = mix(_Color.rgb, vec3(max(_Color.r, max(_Color.g, _Color.b))), core * core * 0.6);
    return vec4(light * Tint.rgb * (_Intensity * core * flicker), _Color.a * Tint.a);
}
