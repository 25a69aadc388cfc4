//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
// Something that is nothing but light.
vec4 Fragment() { return vec4(_Color.rgb * Tint.rgb * _Intensity, _Color.a * Tint.a); }
