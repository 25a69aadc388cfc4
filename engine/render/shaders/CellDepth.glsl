// Cells as a lamp sees them for its shadows.

#ifdef VERTEX
layout(location = 0) in uvec4 CellCorner;
uniform mat4 CellPose;

void Vertex() { gl_Position = ToScreen((CellPose * vec4(vec3(CellCorner.xyz), 1.0)).xyz); }
#else
vec4 Fragment() { return vec4(0.0); }
#endif
