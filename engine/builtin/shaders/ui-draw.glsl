// Draws a picture into a part of a target, which the matrix says.
#shader UI/VTDrawTexture
#cull off
#depth always off
uniform sampler2D _MainTex = white;
uniform mat4 _ImageMVP;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexPosition.xy;
    gl_Position = vec4((_ImageMVP * vec4(vertexPosition.xy, 0, 1)).xy, 0, 1);
}
#fragment
void main() { pixel = texture(_MainTex, uv); }
