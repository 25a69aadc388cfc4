//: lit
//: value _BaseColor 1 1 1 1
//: value _EmissionColor 0 0 0 0
//: value _Metallic 0
//: value _Smoothness 0.5
// The plain lit surface.
#include "MeshLight"

#ifdef VERTEX

void Vertex()
{
    gl_Position = ToScreen(Place);
    BringLight(normalize(Normal));
}

#else

uniform sampler2D _BaseMap, _EmissionMap;

vec4 Fragment()
{
    vec3 color = _BaseColor.rgb * Tint.rgb, glow = _EmissionColor.rgb;
#ifdef TEXTURED
    color *= texture(_BaseMap, Uv.xy).rgb;
    glow *= texture(_EmissionMap, Uv.xy).rgb;
#endif
    return vec4(Shade(color, normalize(Normal), _Metallic, _Smoothness) + glow, 1.0);
}

#endif
