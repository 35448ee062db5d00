// The shadow of a mesh as it stands. Shaders whose own pass for shadows reads like this one are drawn with it, all of them together.
#shader Shadow
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
