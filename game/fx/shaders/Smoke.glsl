//: queue transparent
//: cull nothing
//: soft 0.6
//: value _Color 1 1 1 1
// A puff: lumpy at the rim, lit a little by what light there is around.
float Lump(vec2 at)
{
    vec2 cell = floor(at), part = at - cell;
    part = part * part * (3.0 - 2.0 * part);
    vec4 corner = fract(sin(vec4(dot(cell, vec2(12.99, 78.23))) + vec4(0.0, 12.99, 78.23, 91.22)) * 43758.55);
    return mix(mix(corner.x, corner.y, part.x), mix(corner.z, corner.w, part.x), part.y);
}

vec4 Fragment()
{
    vec2 from = Uv.xy * 2.0 - 1.0;
    float lump = Lump(Uv.xy * 4.0 + Place.xy * 0.05), thick = clamp(1.0 - length(from) - lump * 0.35, 0.0, 1.0);
    vec3 around = SkyLight.rgb + SideLight.rgb + 0.25;
    return vec4(_Color.rgb * Tint.rgb * around, _Color.a * Tint.a * smoothstep(0.0, 0.5, thick));
}
