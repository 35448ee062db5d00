// Covers a part of the screen with the nearest depth there is, without showing anything: the world behind it isn't drawn. Places go from -1 to 1.
#shader Bay/Block
#cull off
#colour off
#depth always on
#pass Forward
#vertex
void main() { gl_Position = vec4(toWorld(vertexPosition).xy, 1, 1); }
#fragment
void main() { pixel = vec4(0); }
