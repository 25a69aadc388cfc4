//: queue overlay
//: cull nothing
//: blend own
//: value _Edge 0 0 0 0
//: value _Hit 0 0 0 0
//: value _HitDir 0 0 0 0
//: value _Static 0 0
// What lies over the whole screen below the cockpit's ink, in one pass: light from all edges, light from where a hit came
// in, and static of some strength at a time.

#ifdef VERTEX
void Vertex() { gl_Position = ToClip(vec4(Place.xy, 0.5, 1.0)); } // placed on the screen already
#else
float Noise(uvec2 at, uint seed)
{
    uint mixed = (at.x * 0x9E3779B1u ^ at.y * 0x85EBCA77u) + seed * 0xC2B2AE3Du;
    mixed = (mixed ^ mixed >> 15) * 0x2C1B3C6Du;
    return float(mixed >> 8 & 0xFFFFu) / 65536.0;
}

vec4 Fragment()
{
    vec2 from = Uv.xy - 0.5, side = max(abs(from) * 2.0 - 0.55, 0.0) / 0.45;
    float edge = min(dot(side, side), 1.0);
    float toHit = max(max(dot(from, _HitDir.xy) * inversesqrt(dot(from, from) + 1e-5), 0.0), _HitDir.z);
    float lit = _Edge.a * edge * edge, struck = _Hit.a * edge * edge * toHit; // the direction of the shooter stays in sight
    float noise = _Static.x * Noise(uvec2(gl_FragCoord.xy) >> 1, uint(_Static.y * 24.0));
    vec3 glow = (_Edge.rgb * lit + _Hit.rgb * struck) / (lit + struck + 1.0); // never hides all
    return vec4(mix(glow, vec3(0.8, 0.92, 1.0), noise), mix((lit + struck) / (lit + struck + 1.0), 1.0, noise));
}
#endif
