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

void AddLight(vec3 light, vec3 toLight)
{
    light *= max(dot(SurfaceNormal, toLight), 0.0);
    float spread = dot(Mirrored, toLight) * Lobe.x + Lobe.y;
    Diffuse += light;
    Gloss += light * min(Lobe.z / (spread * spread), 16.0);
}

/// Place and one over the squared range; light; how much of it this surface gets.
void AddPoint(vec4 place, vec4 light)
{
    vec3 to = place.xyz - SurfacePlace;
    float squared = dot(to, to), fade = max(1.0 - squared * squared * place.w * place.w, 0.0), near = 1.0 / (squared + 0.01);
    AddLight(light.rgb * (fade * fade * near), to * sqrt(near));
}

/// The same with a direction: the light's w tells how sharp the edge of a spot is, the direction's w where it begins.
void AddLamp(vec4 place, vec4 light, vec4 direction)
{
    vec3 to = normalize(SurfacePlace - place.xyz);
    float cone = clamp(light.w * dot(direction.xyz, to) + direction.w, 0.0, 1.0);
    AddPoint(place, light * (cone * cone));
}

/// Light that comes from everywhere: three colours by direction.
vec3 Ambient(vec3 normal)
{
    return mix(SideLight.rgb, normal.y > 0.0 ? SkyLight.rgb : GroundLight.rgb, abs(normal.y));
}
