//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
// A bubble of light: bright where one looks along its skin, clear in the middle.
vec4 Fragment()
{
    float facing = abs(dot(normalize(Normal), normalize(Eye.xyz - Place)));
    float rim = 1.0 - facing;
    return vec4(_Color.rgb * (_Intensity * (rim * rim * rim + 0.03)), _Color.a);
}
