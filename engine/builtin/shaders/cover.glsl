// An image over a part of the picture. The place goes from (0, 0) to (1, 1).
#shader Cover
#cull off
#depth always off
#blend source-alpha 1-source-alpha
uniform sampler2D _MainTex = white;
uniform colour _Color = vec4(1);
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy;
    gl_Position = vec4(toWorld(vertexPosition).xy * 2 - 1, 0, 1);
}
#fragment
void main() { pixel = texture(_MainTex, uv) * _Color; }
