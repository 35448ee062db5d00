// How far things are from a light that looks at them.
#shader Bay/LightDepth
#pass Forward
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() { pixel = vec4(1 - gl_FragCoord.z, 0, 0, 1); }    // 0 is near
