// Seen only where something stands before it: one plain shape, whatever it is put together from.
#shader Showcase/Hidden
#depth greater off
uniform colour _Color = vec4(1);
#pass Forward
#vertex
void main() {
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = _Color; }
