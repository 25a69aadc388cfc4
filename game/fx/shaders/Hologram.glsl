//: queue overlay
//: cull nothing
//: blend own
// The cockpit's hologram: ink of light that glows a little and carries its own shade, so that it reads before a white wall
// as well as in the dark. Uv.z tells what a triangle is: 0 a line, 1 a letter, 2 a fill.
uniform sampler2D _FontTex;

#ifdef VERTEX
void Vertex()
{
    if (Uv.z > 0.5 && Uv.z < 1.5)
        Uv.xy /= vec2(textureSize(_FontTex, 0));
#ifdef MESH // placed on the screen already: thousands of vertices, of whose record nothing need be read
    gl_Position = ToClip(vec4(MeshPosition.xy, 0.5, 1.0));
#else
    gl_Position = vec4(0.0);
#endif
}
#else
vec4 Fragment()
{
    bool isLine = Uv.z < 0.5;
    float letter = (0.5 - texture(_FontTex, Uv.xy).a) * 2.0 * Uv1.x - 0.2;
    float beyond = isLine ? abs(Uv.x) - Uv.y : letter; // pixels from the ink's edge
    float ink = clamp(0.5 - beyond, 0.0, 1.0);
    float near = clamp(1.0 - beyond / (isLine ? 5.0 : min(Uv1.x, 5.0)), 0.0, 1.0);
    near *= near;
    float light = min(max(max(Tint.r, Tint.g), Tint.b), 1.0); // dark ink is no ink
    vec4 color = vec4(Tint.rgb * max(ink, near * 0.12), light * max(ink, near * (isLine ? 0.7 : 0.4)));

    // A fill has fine lines, as a beam leaves that draws row by row, and fades where its corners say so.
    vec2 soft = 1.0 - Uv.xy * Uv.xy;
    vec4 fill = vec4(Tint.rgb, 1.0) * (soft.x * soft.y * (0.9 + 0.1 * step(0.5, fract(gl_FragCoord.y * 0.25))));
    return (Uv.z < 1.5 ? color : fill) * Tint.a;
}
#endif
