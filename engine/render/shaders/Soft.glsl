//: queue transparent
//: blend own
// Smoke, fire and shafts of light, drawn apart at half the size, laid over the scene.
uniform sampler2D Source;

vec4 Fragment() { return texture(Source, Uv.xy); }
