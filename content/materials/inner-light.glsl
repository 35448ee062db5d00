// Lays the blurred edges of a figure over the picture, inside its shape and a little beyond.
#shader Bay/Inner Light
#depth always off
#cull off
uniform sampler2D _MainTex = white;
uniform sampler2D _OmiOutlineMask = black;
uniform sampler2D _BoxBlurEdgeTex = black;
uniform colour _EdgeColor = vec4(1);
uniform float _Edge = 1;
uniform float _Alpha = 1;
varying vec2 uv;
#pass Forward
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    float inside = textureLod(_OmiOutlineMask, uv, 0).r;
    vec3 glow = textureLod(_BoxBlurEdgeTex, uv, 0).rgb * _Edge + _EdgeColor.rgb * inside * 0.03;
    pixel = vec4(textureLod(_MainTex, uv, 0).rgb + glow * _Alpha * mix(0.35, 1, inside), 1);
}
