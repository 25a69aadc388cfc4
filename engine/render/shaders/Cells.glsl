// What a shader finds of the cells it draws. Worlds of cells bring it packed (CELLS); ordinary meshes may bring the same:
// smoothness in the colour's alpha; emission and metallic in Uv1; code, cells a metre, jitter and weathering in Uv2.
#include "MeshLight"

Pass vec3 CellPlace;      // in cells, half a cell below the surface: its whole part names the cell

#ifdef CELLS

// Every vector between corner and pixel costs time for each triangle, so what a face has but once is packed into one.
flat Pass uvec3 CellLook; // emission; surface; normal and smoothness, a byte each

#ifdef VERTEX
layout(location = 0) in uvec4 CellCorner; // in cells; the face's direction
layout(location = 1) in uvec3 CellValues; // colour and smoothness, emission, surface

uniform mat4 CellPose;

void ReadCell()
{
    vec3 corner = vec3(CellCorner.xyz);
    uint axis = CellCorner.w >> 1u & 3u;
    vec3 outward = vec3(axis == 0u, axis == 1u, axis == 2u) * (1.0 - 2.0 * float(CellCorner.w & 1u));
    uvec3 normal = uvec3(normalize(mat3(CellPose) * outward) * 127.0 + 128.5);
    Place = (CellPose * vec4(corner, 1.0)).xyz;
    // Where the corner of one face meets the side of another, rounding leaves pixels that belong to neither: every face
    // reaches a small part of a pixel beyond its cells.
    const float Overlap = 5e-5; // of the distance
    vec3 ends = vec3(uvec3(CellCorner.w) >> uvec3(3u, 4u, 5u) & 1u) * 2.0 - 1.0;
    Place += normalize(mat3(CellPose) * (ends * (1.0 - abs(outward)))) * (distance(Place, Eye.xyz) * Overlap);
    CellPlace = corner - outward * 0.5;
    Tint.rgb = vec3(uvec3(CellValues.x, CellValues.x >> 8u, CellValues.x >> 16u) & 255u) * (1.0 / 255.0);
    CellLook = uvec3(CellValues.yz, normal.x | normal.y << 8u | normal.z << 16u | (CellValues.x & 0xFF000000u));
}
#endif

vec3 CellNormal() { return vec3(uvec3(CellLook.z, CellLook.z >> 8u, CellLook.z >> 16u) & 255u) * (1.0 / 127.0) - 128.0 / 127.0; }
vec3 CellEmission()
{
    uvec3 parts = uvec3(CellLook.x, CellLook.x >> 9u, CellLook.x >> 18u) & 511u;
    return vec3(parts) * exp2(float(CellLook.x >> 27u) - 24.0);
}
uint CellCode() { return CellLook.y & 255u; }
float CellMetallic() { return float(CellLook.y >> 8u & 255u) * (1.0 / 255.0); }
float CellJitter() { return float(CellLook.y >> 16u & 255u) * (1.0 / 255.0); }
float CellWeathering() { return float(CellLook.y >> 24u) * (1.0 / 255.0); }
float CellSmoothness() { return float(CellLook.z >> 24u) * (1.0 / 255.0); }

// The strongest lamps that reach this chunk, as many as the program is made for; lists at fixed places are read fastest.
uniform vec4 PointLamps[2 * POINTS];
#if SPOTS > 0
uniform vec4 SpotLamps[3 * SPOTS]; // suns too
#ifdef SHADOWS
uniform highp sampler2DArrayShadow ShadowMaps;
uniform mat4 SpotShadows[SPOTS]; // from the world into the spot's map
uniform vec4 SpotLayers;         // which map that is; below 0: none
uniform vec4 SpotOffsets;        // metres in front of a surface where it is looked up
#endif

float InLight(int spot)
{
#ifdef SHADOWS
    vec4 at = SpotShadows[spot] * vec4(SurfacePlace + SurfaceNormal * SpotOffsets[spot], 1.0);
    return SpotLayers[spot] < 0.0 ? 1.0 : texture(ShadowMaps, vec4(at.xy / at.w, SpotLayers[spot], at.z / at.w));
#else
    return 1.0;
#endif
}
#endif

void AddAllLamps()
{
    for (int i = 0; i < POINTS; ++i)
        AddPoint(PointLamps[2 * i], PointLamps[2 * i + 1]);
#if SPOTS > 0
    for (int i = 0; i < SPOTS; ++i)
        AddLamp(SpotLamps[3 * i], SpotLamps[3 * i + 1] * vec4(vec3(InLight(i)), 1.0), SpotLamps[3 * i + 2]);
#endif
}

#else // MESH

vec3 CellNormal() { return normalize(Normal); }
vec3 CellEmission() { return Uv1.rgb; }
uint CellCode() { return uint(Uv2.x + 0.5); }
float CellMetallic() { return Uv1.a; }
float CellJitter() { return Uv2.z; }
float CellWeathering() { return Uv2.w; }
float CellSmoothness() { return Tint.a; }

#ifdef VERTEX
void ReadCell()
{
    CellPlace = Place * Uv2.y - normalize(Normal) * 0.5;
#ifdef MESH
    if (Uv2.y == 0.0) // a cube that is one cell by itself and takes its look along
        CellPlace = MeshPosition - MeshNormal * 0.5 + 0.5;
#endif
}
#endif

#endif
