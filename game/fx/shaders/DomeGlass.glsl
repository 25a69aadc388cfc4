//: queue transparent
//: cull nothing
//: value _Tint 0.48 0.74 1 1
//: value _CenterAlpha 0.012
//: value _RimStrength 0.48
//: value _RimPower 2.4
//: value _Setting 0.11
//: value _KvnSunDir 0 1 0 0
// Glass: almost clear where one looks straight through, blue toward a rim, with the sun on it. `Uv` tells the metres to each
// of the pane's four edges, which catch the light; `_Setting` is how wide the metal around them is.
vec4 Fragment()
{
    vec3 fromEye = Place - Eye.xyz;
    float away = length(fromEye);
    vec3 toEye = fromEye / -away, normal = normalize(Normal);
    float facing = abs(dot(normal, toEye)), rim = pow(1.0 - facing, _RimPower) * _RimStrength;
    float sun = max(dot(reflect(-toEye, normal), _KvnSunDir.xyz), 0.0);
    sun *= sun;
    sun *= sun;
    sun *= sun;
    float haze = sun * sun;
    sun = haze * haze;
    sun *= sun * sun * sun;
    sun *= sun * sun;

    float edge = min(min(Uv.x, Uv.y), min(Uv.z, Uv.w)), pixel = away * 0.0014;
    float metal = clamp((max(_Setting, pixel) - edge) / pixel + 0.5, 0.0, 1.0) * min(_Setting / pixel, 1.0);
    float cut = exp2(-5.0 * max(edge - _Setting, 0.0)) * 0.16 / (1.0 + away * 0.02); // light that the glass leads to its edge
    vec3 color = _Tint.rgb * (0.35 + rim + 2.0 * cut) + vec3(1.8, 1.45, 1.05) * (sun + 0.025 * haze);
    float cover = clamp(_CenterAlpha + rim + cut + 0.8 * sun + 0.025 * haze, 0.0, 1.0);
    vec3 frame = vec3(0.05, 0.06, 0.075) + _Tint.rgb * (0.3 * rim) + vec3(0.5, 0.36, 0.24) * haze;
    return vec4(mix(color, frame, metal), mix(cover, 0.9, metal));
}
