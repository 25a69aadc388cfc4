// What glowing cells throw into the air around them, on a grid over the level. It is as strong as surfaces show it. Each texel
// has its cell and the next ones along x and y, since software OpenGL takes as long to read one number as to read four.

uniform highp usampler2D _KvnLightVol; // row after row of cells, r, g and b a byte each: the light's roots

/// The texel that holds a cell, by the cell's number plus a half.
uvec4 SpillOf(float number, float oneOverAll)
{
#ifdef ON_PROCESSOR // which takes longer to find the middle of a row
    return textureLod(_KvnLightVol, number * vec2(1.0 / 1024.0, oneOverAll), 0.0);
#else // cards round places, and at a row's ends would read the next one
    return texelFetch(_KvnLightVol, ivec2(int(number) & 1023, int(number) >> 10), 0);
#endif
}

/// Light at a place in the grid, told in cells. `steps`: cells to the next row and layer; one over all texels; strength.
vec3 SpillAt(vec3 place, vec4 steps)
{
    vec3 cell = floor(place);
    vec2 at = dot(vec3(1.0, steps.xy), cell) + vec2(0.5, steps.y + 0.5);
    uvec4 below = SpillOf(at.x, steps.z), above = SpillOf(at.y, steps.z);
    // Whole numbers, two colours in one: the shares of the layers, of their rows, of the cells; each time they sum to 256.
    uvec3 far = uvec3((place - cell) * 256.0);
    uvec2 layers = uvec2(256u - far.z, far.z), back = layers * far.y >> 8u, front = layers - back;
    uvec4 rows = uvec4(front.x, back.x, front.y, back.y), right = rows * far.x >> 8u, left = rows - right;
    uvec4 low = uvec4(left.x, right.x, left.y, right.y), high = uvec4(left.z, right.z, left.w, right.w);
    uvec4 redBlue = (below & 0xFF00FFu) * low + (above & 0xFF00FFu) * high;
    uvec4 green = (below >> 8u & 255u) * low + (above >> 8u & 255u) * high;
    uint both = redBlue.x + redBlue.y + redBlue.z + redBlue.w;
    vec3 root = vec3(both & 0xFFFFu, green.x + green.y + green.z + green.w, both >> 16u);
    return root * root * steps.w;
}

uniform vec4 _KvnLightVolOrigin; // of its first cell's middle; one over the edge of a cell, 0: there is no grid
uniform vec4 _KvnLightVolSize;   // in cells; one over all texels

vec4 SpillSteps()
{
    const float Whole = 255.0 * 256.0, Strongest = 4.0;
    return vec4(_KvnLightVolSize.x, _KvnLightVolSize.x * _KvnLightVolSize.y, _KvnLightVolSize.w,
                sign(_KvnLightVolOrigin.w) * (Strongest / (Whole * Whole)));
}
vec3 InSpill(vec3 place)
{
    return clamp((place - _KvnLightVolOrigin.xyz) * _KvnLightVolOrigin.w, vec3(0.0), max(_KvnLightVolSize.xyz - 1.0, 0.0));
}
