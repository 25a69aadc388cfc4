//: queue transparent
//: cull nothing
//: soft 0.6
//: value _Color 1 1 1 1
// A puff of smoke: thick in the middle, torn at the rim, lit by what light there is where it hangs.
#ifdef VERTEX
uniform highp sampler3D _KvnLightVol;
uniform vec4 _KvnLightVolOrigin, _KvnLightVolInvSize;

void Vertex()
{
    vec3 light = SkyLight.rgb + SideLight.rgb + 0.25;
    if (_KvnLightVolInvSize.x > 0.0)
        light += textureLod(_KvnLightVol, (Place - _KvnLightVolOrigin.xyz) * _KvnLightVolInvSize.xyz, 0.0).rgb;
    Tint.rgb *= light;
    gl_Position = ToScreen(Place);
}
#else

vec4 Fragment()
{
    vec2 from = Uv.xy * 2.0 - 1.0, at = from * 2.3 + Uv.z * 17.0;
    float torn = sin(at.x * 1.7 + sin(at.y * 2.1)) * sin(at.y * 1.9 + sin(at.x * 1.3)); // no two puffs alike
    float thick = clamp(1.0 - dot(from, from) * (1.25 + 0.35 * torn), 0.0, 1.0);
    return vec4(_Color.rgb * Tint.rgb * (0.85 + 0.25 * torn), _Color.a * Tint.a * thick * thick);
}
#endif
