// Light on a surface. Set the surface, add lamps, then read `Diffuse` and `Gloss`.

vec3 SurfacePlace, SurfaceNormal, ToEye, Diffuse, Gloss;
float Roughness; // squared twice

void SetSurface(vec3 place, vec3 normal, float smoothness)
{
    SurfacePlace = place;
    SurfaceNormal = normal;
    ToEye = normalize(Eye.xyz - place);
    float rough = max((1.0 - smoothness) * (1.0 - smoothness), 0.05);
    Roughness = rough * rough;
    Diffuse = Gloss = vec3(0.0);
}

void AddLight(vec3 light, vec3 toLight)
{
    float facing = max(dot(SurfaceNormal, toLight), 0.0);
    vec3 between = normalize(toLight + ToEye);
    float mirror = max(dot(SurfaceNormal, between), 0.0), grazing = max(dot(toLight, between), 0.32);
    float spread = mirror * mirror * (Roughness - 1.0) + 1.00001;
    Diffuse += light * facing;
    Gloss += light * (facing * min(Roughness / (spread * spread * grazing * grazing * (sqrt(Roughness) * 4.0 + 2.0)), 16.0));
}

/// Place and one over the squared range; light and the edge of a spot; its direction and where the edge begins.
void AddLamp(vec4 place, vec4 light, vec4 direction)
{
    vec3 to = place.xyz - SurfacePlace;
    float squared = dot(to, to), fade = max(1.0 - squared * squared * place.w * place.w, 0.0);
    to *= inversesqrt(squared + 0.0001);
    float cone = clamp(dot(direction.xyz, -to) * light.w + direction.w, 0.0, 1.0);
    AddLight(light.rgb * (fade * fade * cone * cone / (squared + 0.01)), to);
}

/// Light that comes from everywhere: three colours by direction.
vec3 Ambient(vec3 normal)
{
    return mix(SideLight.rgb, normal.y > 0.0 ? SkyLight.rgb : GroundLight.rgb, abs(normal.y));
}
