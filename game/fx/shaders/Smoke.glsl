//: queue transparent
//: cull nothing
//: soft 0.6
//: value _Color 1 1 1 1
// A puff of smoke. It takes light from the side where something burns, and one with a strong colour burns itself: its
// inside glows through the gaps until it has cooled to soot.
#ifdef VERTEX

uniform vec4 _Fires[16]; // place and one over the squared range, then light; by turns
uniform highp sampler3D _KvnLightVol;
uniform vec4 _KvnLightVolOrigin, _KvnLightVolInvSize;

void Vertex()
{
    float strong = max(Tint.r, max(Tint.g, Tint.b)) - min(Tint.r, min(Tint.g, Tint.b));
    float burns = smoothstep(0.35, 0.7, strong), cool = clamp(1.0 - Uv.z * 1.8, 0.0, 1.0);
    Place += (Uv1.xyz * (Uv.x * 2.0 - 1.0) + Uv2.xyz * (Uv.y * 2.0 - 1.0)) * (burns * 0.9); // flames lick out of the smoke

    vec3 lit = vec3(0.0), from = vec3(0.0);
    for (int i = 0; i < 8; ++i) {
        vec4 fire = _Fires[i * 2];
        vec3 to = fire.xyz - Place;
        float squared = dot(to, to), fade = max(1.0 - squared * squared * fire.w * fire.w, 0.0);
        vec3 light = _Fires[i * 2 + 1].rgb * (fade * fade / (squared + 1.0));
        lit += light;
        from += to * (max(light.r, max(light.g, light.b)) * inversesqrt(squared + 0.01));
    }
    float most = max(lit.r, max(lit.g, lit.b)) + 0.001;
    Normal = vec3(dot(from, normalize(Uv1.xyz)), dot(from, normalize(Uv2.xyz)), -dot(from, EyeForward.xyz)) / most;

    vec3 around = SideLight.rgb + SkyLight.rgb;
    if (_KvnLightVolInvSize.x > 0.0)
        around += textureLod(_KvnLightVol, (Place - _KvnLightVolOrigin.xyz) * _KvnLightVolInvSize.xyz, 0.0).rgb;

    float tile = floor(fract(Uv.w * 7.31) * 4.0);
    Uv1 = vec4(lit, burns * cool * cool);
    vec3 plain = mix(vec3(Tint.g), Tint.rgb, smoothstep(0.03, 0.12, strong)); // the faint tints of soot would show in a flash
    vec3 color = mix(plain, Tint.rgb * 0.1 + 0.06, burns);
    Uv1.rgb *= color * 0.4;
    Uv2 = vec4(color * around, Uv.z);
    Uv.xy = (Uv.xy + vec2(mod(tile, 2.0), floor(tile * 0.5))) * 0.5;
    gl_Position = ToScreen(Place);
}

#else

#include "Fire"

uniform sampler2D _Puffs;

vec4 Fragment()
{
    vec4 puff = texture(_Puffs, Uv.xy);
    vec2 slope = puff.xy * 2.0 - 1.0;
    float thin = Uv2.w * 0.7, cover = clamp((puff.a - thin) / (1.0 - thin), 0.0, 1.0) * Tint.a;
    float facing = max(0.45 + dot(vec3(slope, 0.5), Normal) * 0.55, 0.05);
    vec3 light = Uv1.rgb * facing + Uv2.rgb;
    float heat = Uv1.w * (puff.z * 1.6 + 0.15);
    light += Burning(Tint.rgb, heat) * 7.0;
    return vec4(light * _Color.rgb, cover * _Color.a);
}
#endif
