// A flat picture in the world, and the mask that it can be for others.
#shader Sprite
#queue 3000
#cull off
#blend source-alpha 1-source-alpha
uniform sampler2D _MainTex = white;
uniform colour _Color = vec4(1);
varying vec2 uv;
varying vec4 tint;
#pass Forward
#depth less-equal off
#vertex
void main() {
    uv = vertexUv0.xy;
    tint = vertexColour * _Color;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = texture(_MainTex, uv) * tint; }
#pass Mask
#depth always off
#fragment
void main() {
    pixel = texture(_MainTex, uv);
    if (pixel.a < 0.5) discard;
}
