//: queue additive
//: cull nothing
//: value _Color 1 1 1 1
//: value _Intensity 1
// A bubble of light: bright where one looks along its skin, clear in the middle, soft at the edge.
vec4 Fragment()
{
    float facing = abs(dot(normalize(Normal), normalize(Eye.xyz - Place))), rim = 1.0 - facing;
    return vec4(_Color.rgb * (_Intensity * (rim * rim * rim * rim * smoothstep(0.0, 0.25, facing) * 1.5 + 0.004)), _Color.a);
}
