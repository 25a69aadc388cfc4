//: queue transparent
//: cull nothing
//: value _Tint 1 1 1 1
//: value _Mode 0
//: value _Seed 0
//: value _Age 0
//: value _Power 1
// The boards of a staged blast: a fireball that cools, a thin shock ring, a star of light, a round glow.
vec4 Light(vec3 light, float cover) { return vec4(light / max(cover, 0.001), max(cover, 0.001)); }

vec4 Fragment()
{
    vec2 at = Uv.xy * 2.0 - 1.0;
    float far = length(at), inside = max(1.0 - far, 0.0);
    if (_Mode < 0.5) {
        float heat = inside * (1.0 - _Age) * _Power;
        return Light(vec3(9.0, 3.0, 0.8) * heat, clamp(inside * 3.0, 0.0, 1.0) * (1.0 - _Age));
    }
    if (_Mode < 1.5) {
        float ring = max(1.0 - abs(far - 0.9) * 12.0, 0.0);
        return Light(_Tint.rgb * (_Power * ring * ring), 0.0);
    }
    return Light(_Tint.rgb * (_Power * inside * inside), 0.0);
}
