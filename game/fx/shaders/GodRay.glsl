//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
//: value _Streaks 0
//: value _Glow 0
// Light in dusty air: strongest at the opening, gone at the far end.
vec4 Fragment()
{
    float fade = 1.0 - Uv.y;
    float streak = 1.0 - _Streaks * (0.5 + 0.5 * sin(Uv.x * 37.0) * sin(Uv.x * 91.0 + Eye.w * 0.3));
    return vec4(_Color.rgb * (_Intensity * fade * fade * (streak + _Glow)), _Color.a);
}
