// Takes into the depth buffer what was found before of all pixels: how far off their cells are, or the depths that mark them.
#ifdef ON_PROCESSOR // phones know no such samplers
uniform highp usamplerBuffer CellsFound;
uniform vec4 Behind; // colour behind the cells

vec4 Fragment()
{
    uvec4 found = texelFetch(CellsFound, int(gl_FragCoord.x) + int(gl_FragCoord.y) * int(Pixels.x));
#ifdef MARKS
    gl_FragDepth = uintBitsToFloat(found.a);
    // A buffer has no filter, so software OpenGL leaves that of the texture that stood in its place before, and compiles a program
    // once more for each that it finds there. Cells are drawn after this, and so always find the table's.
    if (Pixels.x < 0.0) // never
        return texelFetch(Table, ivec2(0), 0);
#else
    gl_FragDepth = uintBitsToFloat(found.b);
#endif
    return Behind;
}
#else
vec4 Fragment() { return vec4(0.0); }
#endif
