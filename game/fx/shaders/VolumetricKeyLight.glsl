//: queue additive
//: when ShadowLamps SHADOWS
//: value _VKL_LightPos 0 0 0 1
//: value _VKL_LightDir 0 -1 0 0
//: value _VKL_Cone 0 1 0 0
//: value _VKL_Color 1 1 1 1
//: value _VKL_Params 0 0 0 1
//: value _VKL_Params2 0 1 8 0
//: value _VKL_Dust 0 0 0 0
// A spot light's cone in dusty air. Two passes: through the air along each pixel's ray, and an average. Each pixel takes few
// steps, but none of the 16 in a square of four by four takes them in the same places: the average makes them one ray of many
// steps, without noise.
#if PASS == 0

const float Share = 0.125; // of the steps that a pixel takes itself

/// Where in its steps this pixel looks, 0..1: neighbours lie far from each other.
float Offset()
{
    ivec2 at = ivec2(gl_FragCoord.xy) & 3;
    int mixed = at.x ^ at.y;
    return (float((mixed & 1) << 3 | (at.y & 1) << 2 | (mixed & 2) | at.y >> 1) + 0.5) / 16.0;
}

/// The stretch of the ray inside the cone; its end lies before its start where there is none.
vec2 InsideCone(vec3 from, vec3 ray, float cosine)
{
    float ahead = dot(from, _VKL_LightDir.xyz), aheadBy = dot(ray, _VKL_LightDir.xyz), squared = cosine * cosine;
    float a = aheadBy * aheadBy - squared, b = ahead * aheadBy - squared * dot(from, ray), c = ahead * ahead - squared * dot(from, from);
    float root = b * b - a * c;
    if (root < 0.0)
        return vec2(1.0, 0.0);
    root = sqrt(root);
    float one = (-b - root) / a, other = (-b + root) / a;
    vec2 meets = vec2(min(one, other), max(one, other));
    if (a > 0.0) // the ray runs along the cone: it enters or leaves, but never both
        return aheadBy > 0.0 ? vec2(meets.y, 1e5) : vec2(0.0, meets.x);
    return ahead + aheadBy * (meets.x + meets.y) * 0.5 > 0.0 ? meets : vec2(1.0, 0.0); // else it is the cone's mirror image
}

/// Slow clouds of dust.
float Dust(vec3 at)
{
    at = (at + at.yzx * 0.4 + vec3(0.3, -0.5, 0.2) * (Eye.w * _VKL_Dust.z)) * _VKL_Dust.y;
    vec3 wave = fract(at) * 2.0 - 1.0;
    wave *= (1.0 - abs(wave)) * 4.0; // as good as a sine here
    return 1.0 + _VKL_Dust.x * (wave.x + wave.y * wave.z);
}

#ifdef SHADOWS
uniform highp sampler2DArrayShadow CoarseShadows;
uniform highp sampler2DShadow MovingShadows; // a quarter for each layer; without them, a falling spire would let all light through
uniform vec4 ShadowLamps; // the lamp of each layer of shadows
uniform mat4 ShadowViews[4];

// The layer of this lamp; where the eye lies on it, and how far one goes there with each metre along the ray.
float Layer = -1.0;
vec4 OnMap, OnMapBy;

void FindShadows(vec3 ray)
{
    for (int i = 0; i < 4; ++i)
        if (ShadowLamps[i] == _VKL_Params2.w) {
            Layer = float(i);
            OnMap = ShadowViews[i] * vec4(Eye.xyz, 1.0);
            OnMapBy = ShadowViews[i] * vec4(ray, 0.0);
        }
}

float InLight(float at)
{
    vec4 place = OnMap + OnMapBy * at;
    vec3 onMap = vec3(place.xy / place.w * 0.5 + 0.5, place.z / place.w);
    vec2 corner = vec2(mod(Layer, 2.0), floor(Layer * 0.5));
    float light = min(texture(CoarseShadows, vec4(onMap.xy, Layer, onMap.z)),
                      texture(MovingShadows, vec3((onMap.xy + corner) * 0.5, onMap.z)));
    return Layer < 0.0 ? 1.0 : light;
}
#else
#define FindShadows(ray)
#define InLight(at) 1.0
#endif

vec4 Fragment()
{
    vec3 ray = normalize(Place - Eye.xyz), from = Eye.xyz - _VKL_LightPos.xyz;
    vec2 stretch = InsideCone(from, ray, _VKL_Cone.x);
    float solid = Ahead(texelFetch(SceneDepth, ivec2(gl_FragCoord.xy) * 2, 0).r) / dot(ray, EyeForward.xyz);
    stretch = vec2(max(stretch.x, 0.0), min(stretch.y, min(solid, _VKL_Params2.y)));
    if (stretch.y <= stretch.x)
        return vec4(0.0);
    FindShadows(ray);

    float steps = ceil(_VKL_Params2.z * Share), each = (stretch.y - stretch.x) / steps, at = stretch.x + each * Offset();
    float light = 0.0, g = _VKL_Params.z;
    for (float i = 0.0; i < steps; ++i, at += each) {
        vec3 place = from + ray * at;
        float far = length(place), into = dot(place, _VKL_LightDir.xyz) / far, toward = -dot(place, ray) / far;
        float cone = smoothstep(_VKL_Cone.x, _VKL_Cone.y, into), range = max(1.0 - far * far / (_VKL_LightPos.w * _VKL_LightPos.w), 0.0);
        float side = inversesqrt(max(1.0 + g * g - 2.0 * g * toward, 0.01)), dimmed = _VKL_Params2.x * place.y + far / _VKL_Params.w + at * _VKL_Params.x * _VKL_Params.y;
        light += InLight(at) * cone * range * side * side * side * exp2(dimmed * -1.4427) * Dust(place + _VKL_LightPos.xyz);
    }
    return vec4(_VKL_Dust.w > 0.5 ? vec3(steps / 12.0) : _VKL_Color.rgb * (light * each * _VKL_Params.x * (1.0 - g * g)), 1.0);
}

#else
uniform sampler2D Source;

vec4 Fragment()
{
    // Between pixels, a look reads the four around it.
    vec2 pixel = 1.0 / vec2(textureSize(Source, 0)), first = Uv.xy - 0.5 * pixel, last = Uv.xy + 1.5 * pixel;
    return vec4((texture(Source, first).rgb + texture(Source, vec2(last.x, first.y)).rgb +
                 texture(Source, vec2(first.x, last.y)).rgb + texture(Source, last).rgb) * 0.25, 1.0);
}
#endif
