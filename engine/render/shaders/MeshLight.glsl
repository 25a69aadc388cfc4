// All light that falls on a surface. The shader's head must say "lit".
#include "Lamps"

uniform highp sampler3D _KvnLightVol;
uniform vec4 _KvnLightVolOrigin, _KvnLightVolInvSize;

void AddAllLamps(); // that reach this surface

#ifndef CELLS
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
    vec3 around = Ambient(normal);
    if (_KvnLightVolInvSize.x > 0.0)
        around += texture(_KvnLightVol, (Place + normal * 0.3 - _KvnLightVolOrigin.xyz) * _KvnLightVolInvSize.xyz).rgb;
    return color * (1.0 - metallic * 0.8) * (around + Diffuse) + mix(vec3(0.04), color, metallic) * (Gloss + around * SkyLight.w * 0.5);
}
