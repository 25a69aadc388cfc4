//: queue transparent
//: cull nothing
//: value _Tint 0.48 0.74 1 1
//: value _CenterAlpha 0.012
//: value _RimStrength 0.48
//: value _RimPower 2.4
//: value _KvnSunDir 0 1 0 0
// Glass: almost clear where one looks straight through, blue toward a rim, with the sun on it.
vec4 Fragment()
{
    vec3 toEye = normalize(Eye.xyz - Place), normal = normalize(Normal);
    float facing = abs(dot(normal, toEye)), rim = pow(1.0 - facing, _RimPower) * _RimStrength;
    float sun = max(dot(reflect(-toEye, normal), _KvnSunDir.xyz), 0.0);
    sun *= sun;
    sun *= sun;
    sun *= sun;
    sun *= sun;
    sun *= sun;
    return vec4(_Tint.rgb * (0.35 + rim) + vec3(1.6, 1.3, 1.0) * sun, clamp(_CenterAlpha + rim + sun * 0.5, 0.0, 1.0));
}
