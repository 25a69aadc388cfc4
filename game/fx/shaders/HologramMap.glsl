//: queue overlay
//: cull nothing
//: blend own
// The map under the cockpit's ink. It covers much of the screen, so it has a shader of its own that does nothing else.
uniform sampler2D _MapTex;

#ifdef VERTEX
void Vertex() { gl_Position = ToClip(vec4(Place.xy, 0.5, 1.0)); } // placed on the screen already
#else
vec4 Fragment()
{
    vec4 map = texture(_MapTex, Uv.xy);
    return vec4(map.rgb * map.a, map.a) * Tint.a;
}
#endif
