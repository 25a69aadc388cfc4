// What heat does to a colour: orange turns yellow and then white, as a flame does; cold it is deep.
vec3 Burning(vec3 color, float heat)
{
    vec3 missing = 1.0 - color;
    vec3 hot = 1.0 - missing * missing * missing + max(heat - 1.0, 0.0) * 0.5;
    return mix(color * color, hot, min(heat, 1.0)) * (heat * heat);
}
