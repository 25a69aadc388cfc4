//: depth ignore
// Into a shadow map, those of what stands still: where it begins anew.
uniform sampler2D StandingShadows;

vec4 Fragment()
{
    gl_FragDepth = texelFetch(StandingShadows, ivec2(gl_FragCoord.xy), 0).r;
    return vec4(0.0);
}
