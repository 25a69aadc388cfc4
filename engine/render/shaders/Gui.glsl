//: queue transparent
//: haze own
// Flat pictures over the finished one, in colours as the screen shows them.
uniform sampler2D Source;
uniform vec2 Window;
#ifdef VERTEX
layout(location = 0) in vec2 At;
layout(location = 1) in vec2 From;
layout(location = 2) in vec4 Color;

void Vertex()
{
    Tint = Color;
    Uv = vec4(From, 0.0, 0.0);
    gl_Position = vec4(At / Window * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
}
#else
vec4 Fragment() { return Tint * texture(Source, Uv.xy); }
#endif
