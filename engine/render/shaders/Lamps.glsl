// Light on a surface. Set the surface, add lamps, then read `Diffuse` and `Gloss`. All places are seen from the eye. Most of
// the time that software OpenGL spends on a picture goes into these few lines: divisions and roots count.

vec3 SurfacePlace, SurfaceNormal, Mirrored, Diffuse, Gloss; // `Mirrored`: where the eye looks after the surface threw it back
vec3 Lobe; // of the highlight: its width and height

void SetSurface(vec3 place, vec3 normal, float smoothness)
{
    SurfacePlace = place;
    SurfaceNormal = normal;
    Mirrored = reflect(normalize(place), normal);
    float rough = max((1.0 - smoothness) * (1.0 - smoothness), 0.05), width = rough * rough;
    Lobe = vec3(width * 0.5 - 0.5, width * 0.5 + 0.50001, width / (rough * 2.4 + 1.2));
    Diffuse = Gloss = vec3(0.0);
}

/// `share`: how much of the light arrives. `one`: 1 divided by the length of `to`, the way to the lamp.
void AddLight(vec3 light, float share, vec3 to, float one)
{
    float strength = share * one * max(dot(SurfaceNormal, to), 0.0), spread = dot(Mirrored, to) * (one * Lobe.x) + Lobe.y;
    Diffuse += light * strength;
    Gloss += light * (strength * min(Lobe.z / (spread * spread), 16.0));
}

/// Place and one over the squared range; light, whose w tells how sharp the edge of a spot is; direction, whose w tells where
/// that begins.
void AddLamp(vec4 place, vec4 light, vec4 direction)
{
    vec3 to = place.xyz - SurfacePlace;
    float squared = dot(to, to), fade = max(1.0 - squared * squared * (place.w * place.w), 0.0), near = 1.0 / (squared + 0.01);
    float one = sqrt(near);
    fade *= clamp(direction.w - light.w * one * dot(direction.xyz, to), 0.0, 1.0);
    AddLight(light.rgb, fade * fade * near, to, one);
}

/// The same without an edge.
void AddPoint(vec4 place, vec4 light) { AddLamp(place, vec4(light.rgb, 0.0), vec4(0.0, 0.0, 0.0, 1.0)); }

/// Light that comes from everywhere: three colours by direction.
vec3 Ambient(vec3 normal)
{
    return mix(SideLight.rgb, normal.y > 0.0 ? SkyLight.rgb : GroundLight.rgb, abs(normal.y));
}
