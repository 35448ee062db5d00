// One can see through it.
#shader Unlit/Glass
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
instance colour _Color = vec4(1);
varying vec4 tint;
#pass Forward
#vertex
void main() {
    tint = vertexColour * _Color;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = tint; }
