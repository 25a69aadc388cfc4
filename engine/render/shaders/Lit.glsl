//: lit
//: value _BaseColor 1 1 1 1
//: value _EmissionColor 0 0 0 0
//: value _Metallic 0
//: value _Smoothness 0.5
// The plain lit surface.
#include "MeshLight"

uniform sampler2D _BaseMap, _EmissionMap;

vec4 Fragment()
{
    vec3 color = _BaseColor.rgb * Tint.rgb * texture(_BaseMap, Uv.xy).rgb;
    return vec4(Shade(color, _Metallic, _Smoothness) + _EmissionColor.rgb * texture(_EmissionMap, Uv.xy).rgb, 1.0);
}
