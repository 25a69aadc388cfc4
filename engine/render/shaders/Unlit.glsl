//: value _BaseColor 1 1 1 1
// A flat colour. Whatever lacks a shader of its own looks like this.
uniform sampler2D _BaseMap;

vec4 Fragment()
{
    vec4 color = _BaseColor * Tint;
#ifdef TEXTURED
    color *= texture(_BaseMap, Uv.xy);
#endif
    return color;
}
