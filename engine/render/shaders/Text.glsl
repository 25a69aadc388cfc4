//: queue transparent
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
// Writing in the world. The letters' picture tells how far each place lies from the outline, so they are sharp at any size.
uniform sampler2D _Letters;

vec4 Fragment()
{
    float inside = texture(_Letters, Uv.xy / vec2(textureSize(_Letters, 0))).a - 0.5;
    float ink = clamp(inside / max(fwidth(inside), 1e-4) + 0.5, 0.0, 1.0);
    return vec4(_Color.rgb * _Intensity, _Color.a * ink);
}
