// Fills a target with a texture.
#shader Copy
#cull off
#depth always off
uniform sampler2D _MainTex = white;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexPosition.xy;
    gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1);
}
#fragment
void main() { pixel = texture(_MainTex, uv); }
