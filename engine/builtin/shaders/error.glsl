// Magenta and black squares that stay where they are on the screen: nobody takes them for a picture.
#shader Error
#cull off
#pass Forward
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() {
    ivec2 square = ivec2(gl_FragCoord.xy) / 8;
    pixel = ((square.x + square.y) & 1) == 0 ? vec4(1, 0, 1, 1) : vec4(0, 0, 0, 1);
}
