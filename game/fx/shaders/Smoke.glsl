//: queue transparent
//: cull nothing
//: soft 0.6
//: value _Color 1 1 1 1
// A puff of smoke. It takes light from the side where something burns. One with a strong colour is fire, and so is for a
// moment what a blast throws out: the inside glows through the gaps until it has cooled to soot.
#ifdef VERTEX

uniform vec4 _Fires[16]; // place and one over the squared range, then light; by turns
uniform highp sampler3D _KvnLightVol;
uniform vec4 _KvnLightVolOrigin, _KvnLightVolInvSize;

float Most(vec3 color) { return max(color.r, max(color.g, color.b)); }

/// All light of the fires around, and how much more of it comes from one side than from the others.
vec3 FromFires(out vec3 side)
{
    vec3 lit = vec3(0.0);
    side = vec3(0.0);
    for (int i = 0; i < 8; ++i) {
        vec4 fire = _Fires[i * 2];
        vec3 to = fire.xyz - Place;
        float squared = dot(to, to), fade = max(1.0 - squared * squared * fire.w * fire.w, 0.0);
        vec3 light = _Fires[i * 2 + 1].rgb * (fade * fade / (squared + 1.0));
        lit += light;
        side += to * (Most(light) * inversesqrt(squared + 0.01));
    }
    side /= Most(lit) + 0.001;
    return lit;
}

vec3 Around()
{
    vec3 light = SideLight.rgb + SkyLight.rgb;
    if (_KvnLightVolInvSize.x > 0.0)
        light += textureLod(_KvnLightVol, (Place - _KvnLightVolOrigin.xyz) * _KvnLightVolInvSize.xyz, 0.0).rgb * 0.3;
    return light;
}

void Vertex()
{
    vec3 right = Uv1.xyz, up = Uv2.xyz, side;
    float age = Uv.z, colored = Most(Tint.rgb) + Most(-Tint.rgb), flame = smoothstep(0.35, 0.7, colored);
    Place += (right * (Uv.x * 2.0 - 1.0) + up * (Uv.y * 2.0 - 1.0)) * (flame * 0.9); // fire licks out of the smoke

    vec3 lit = FromFires(side);
    float most = Most(lit), torn = smoothstep(3.0, 14.0, most) * max(1.0 - age * 6.0, 0.0), cool = max(1.0 - age * 1.8, 0.0);
    vec3 plain = mix(vec3(Tint.g), Tint.rgb, smoothstep(0.03, 0.12, colored)); // a flash would bring out the faint tints of soot
    vec3 color = mix(plain, Tint.rgb * 0.1 + 0.06, flame), hue = lit / (most + 0.001);

    // Nobody can fight blind: smoke about the eye is thin.
    float near = min(length(Place - Eye.xyz) / (length(right) * 3.0 + 3.0), 1.0);
    Tint = vec4(mix(hue * hue, Tint.rgb, flame), Tint.a * near * near);
    Normal = vec3(dot(side, normalize(right)), dot(side, normalize(up)), -dot(side, EyeForward.xyz));
    Uv1 = vec4(color * lit * 0.4, max(flame * cool * cool, torn));
    Uv2 = vec4(color * Around(), age);
    float tile = floor(fract(Uv.w * 7.31) * 4.0);
    Uv.xy = (Uv.xy + vec2(mod(tile, 2.0), floor(tile * 0.5))) * 0.5;
    gl_Position = ToScreen(Place);
}

#else
#include "Fire"

uniform sampler2D _Puffs;

vec4 Fragment()
{
    vec4 puff = texture(_Puffs, Uv.xy);
    float thin = Uv2.w * 0.7, cover = clamp((puff.a - thin) / (1.0 - thin), 0.0, 1.0);
    float facing = max(0.45 + dot(vec3(puff.xy * 2.0 - 1.0, 0.5), Normal) * 0.55, 0.05);
    vec3 light = Uv1.rgb * facing + Uv2.rgb + Burning(Tint.rgb, Uv1.w * (puff.z * 1.6 + 0.15)) * 7.0;
    return vec4(light * _Color.rgb, cover * Tint.a * _Color.a);
}
#endif
