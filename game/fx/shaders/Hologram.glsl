//: queue overlay
//: cull nothing
//: value _Holo 0.7 1 0 1.9
//: value _Panels 1 1 1 1
//: value _HitDir 0 0 0 0
//: value _Pixels 720
// The cockpit's hologram: blue ink that glows a little and carries its own shade, so that it reads before a white wall as
// well as in the dark. What covers the whole screen (glows, static) comes without textures and is a program of its own.
uniform sampler2D _FontTex, _MapTex;

#ifdef VERTEX
void Vertex()
{
    float layer = Uv.w;
    float panel = layer < 0.5 ? _Panels.x : layer < 1.5 ? _Panels.y : layer < 2.5 ? _Panels.z : _Panels.w;
    Tint = vec4(Tint.rgb * _Holo.w, Tint.a * panel * _Holo.y);
#ifdef TEXTURED
    if (Uv.z > 0.5 && Uv.z < 1.5)
        Uv.xy /= vec2(textureSize(_FontTex, 0));
#endif
    gl_Position = ToClip(vec4(Place.xy, 0.5, 1.0)); // placed on the screen already
}
#else

#ifdef TEXTURED
const vec3 Shade = vec3(0.0, 0.012, 0.03);

vec4 Fragment()
{
    float kind = Uv.z;
    float letter = (0.5 - texture(_FontTex, Uv.xy).a) * 2.0 * Uv1.x;
    vec4 map = texture(_MapTex, Uv.xy);
    // Pixels beyond the edge of the ink.
    float beyond = kind < 0.5 ? abs(Uv.x) - Uv.y : kind < 1.5 ? letter : -1.0;
    float ink = clamp(0.5 - beyond, 0.0, 1.0);
    float near = clamp(1.0 - beyond / 5.0, 0.0, 1.0);
    float shade = kind < 1.5 ? near * near * 0.5 : 0.0;
    float all = ink + shade * (1.0 - ink);
    vec4 color = vec4(mix(Shade, Tint.rgb, ink / max(all, 1e-4)), all * Tint.a);
    return kind > 2.5 ? map * Tint : color;
}
#else

float Noise(vec2 at) { return fract(sin(dot(at, vec2(12.9898, 78.233))) * 43758.5453); }

vec4 Fragment()
{
    vec2 from = Uv.xy - 0.5;
    float kind = Uv.z;
    vec2 edge = abs(from) * 2.0;
    float rim = max(edge.x, edge.y);
    float glow = pow(rim, 6.0);
    float toHit = max(max(dot(normalize(from + 1e-5), _HitDir.xy), 0.0), _HitDir.z);
    float noise = Noise(floor(gl_FragCoord.xy / 2.0) + floor(_Holo.z * 24.0));
    float strength = kind < 4.5 ? glow : kind < 5.5 ? glow * toHit : noise;
    return vec4(Tint.rgb, Tint.a * strength);
}
#endif
#endif
