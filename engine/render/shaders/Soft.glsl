//: queue transparent
// Smoke and fire, drawn apart at half the size, laid over the scene.
uniform sampler2D Source;

vec4 Fragment()
{
    vec4 over = texture(Source, Uv.xy);
    return vec4(over.rgb / max(over.a, 1e-5), over.a);
}
