//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
//: value _Falloff 2
//: value _Flicker 0
//: value _Thin 0
// A beam of light: white-hot along its centre, soft at the edge, never quite still.
#ifdef VERTEX
// What starts beside the eye gets thinner within `_Thin` metres, or it would fill the picture. From afar a beam stays two
// pixels wide and dims instead, or it would break into dashes.
void Vertex()
{
    float away = length(Normal), near = clamp(away / max(_Thin, 0.001), 0.0, 1.0);
    float least = away * 2.0 * EyeUp.w * Pixels.w / Uv1.y, width = max(near, least);
    Place = mix(Eye.xyz - Normal, Place, width);
    Uv1 *= width;
    Tint.rgb *= near / width;
    gl_Position = ToScreen(Place);
}
#else
vec4 Fragment()
{
    float core = pow(max(1.0 - FromLine(), 0.0), _Falloff);
    float flicker = 1.0 - _Flicker * (0.5 + 0.5 * sin(Eye.w * 71.0 + Uv.x * 23.0) * sin(Eye.w * 37.0));
    vec3 deep = _Color.rgb * _Color.rgb; // or the eye would see little but white
    vec3 light = mix(deep, vec3(max(deep.r, max(deep.g, deep.b))), core * core * core * 0.6);
    float glow = core * mix(0.3, 1.0, core);
    return vec4(light * Tint.rgb * (_Intensity * glow * flicker), _Color.a * Tint.a * Tint.a); // a tail melts away
}
#endif
