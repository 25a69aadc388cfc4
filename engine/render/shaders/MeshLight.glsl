// All light that falls on a surface. The shader's head must say "lit".
#include "Lamps"

uniform highp sampler3D _KvnLightVol;
uniform vec4 _KvnLightVolOrigin, _KvnLightVolInvSize;

void AddAllLamps(); // that reach this surface

/// What glowing cells throw on a surface. The grid spreads light far and evenly; the eye wants it strong beside the lamp
/// and dark in the next corner.
vec3 Spill(vec3 place, vec3 normal)
{
    vec3 light = texture(_KvnLightVol, (place + normal * 0.3 - _KvnLightVolOrigin.xyz) * _KvnLightVolInvSize.xyz).rgb;
    float most = max(light.r, max(light.g, light.b));
    return light * (0.75 * most / (most + 0.7));
}

#ifdef CELLS
uniform vec3 EvenLight; // of lamps too weak to count one by one
#else
const vec3 EvenLight = vec3(0.0);

void AddAllLamps()
{
#ifdef LAMPS
    for (int i = 0; i < 4 && Lamps[i] >= 0.0; ++i) {
        int lamp = int(Lamps[i]);
        AddLamp(Record(lamp), Record(lamp + 1), Record(lamp + 2));
    }
#endif
    for (int i = 0; i < SUNS; ++i)
        AddLight(SunLight[i].rgb, -SunDirection[i].xyz);
}
#endif

vec3 Shade(vec3 color, vec3 normal, float metallic, float smoothness)
{
    SetSurface(Place, normal, smoothness);
    AddAllLamps();
    vec3 around = Ambient(normal) + EvenLight;
    if (_KvnLightVolInvSize.x > 0.0)
        around += Spill(Place, normal);
    return color * (1.0 - metallic * 0.8) * (around + Diffuse) + mix(vec3(0.04), color, metallic) * (Gloss + around * SkyLight.w * 0.5);
}
