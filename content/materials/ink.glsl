// The whole picture as if somebody had gone over it with a pen: a line wherever something ends before what lies behind it.
#shader Bay/Ink
#depth always off
#cull off
uniform sampler2D _MainTex = white;
uniform sampler2D _CameraDepthTexture = white;
uniform colour _Ink = vec4(0.17, 0.13, 0.22, 0.85);
varying vec2 uv;
#pass Forward
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
float far(vec2 way) { return distanceOf(textureLod(_CameraDepthTexture, uv + way / camera.size, 0).r); }
void main() {
    float here = far(vec2(0));
    // On a plane the two sides make up for each other, however much it leans.
    float bend = max(abs(1 / far(vec2(1.2, 0)) + 1 / far(vec2(-1.2, 0)) - 2 / here), abs(1 / far(vec2(0, 1.2)) + 1 / far(vec2(0, -1.2)) - 2 / here)) * here;
    float line = smoothstep(0.012, 0.05, bend) * clamp(1.4 - here / 60, 0, 1);
    pixel = vec4(mix(textureLod(_MainTex, uv, 0).rgb, _Ink.rgb * _Ink.rgb, line * _Ink.a), 1);
}
