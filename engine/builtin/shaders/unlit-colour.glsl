#shader Unlit/Colour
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
#pass Shadow
