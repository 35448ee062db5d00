#shader Lines
#cull off
#depth _Test off
#blend source-alpha 1-source-alpha
varying vec4 tint;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = tint; }
