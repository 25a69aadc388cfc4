//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
// A soft bright dot: sparks, and the flash of a blast.
vec4 Fragment()
{
    vec2 from = Uv.xy * 2.0 - 1.0;
    float near = max(1.0 - dot(from, from), 0.0);
    return vec4(_Color.rgb * Tint.rgb * (_Intensity * near * near), _Color.a * Tint.a);
}
