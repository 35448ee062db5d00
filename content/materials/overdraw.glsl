// Whatever is drawn makes the picture brighter there, also what is hidden.
#shader Overdraw
#cull off
#depth always off
#blend one one
#pass Forward
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() { pixel = vec4(0.14, 0.05, 0.02, 0); }
