//: queue transparent
// Smoke, fire and shafts of light, drawn apart at half the size, laid over the scene.
uniform sampler2D Source;

vec4 Fragment()
{
    vec4 over = texture(Source, Uv.xy);
    float cover = max(over.a, 0.0005); // light alone covers nothing
    return vec4(over.rgb / cover, cover);
}
