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
    float here = far(vec2(0)), left = 1 / far(vec2(-1.2, 0)), right = 1 / far(vec2(1.2, 0)), down = 1 / far(vec2(0, -1.2)), up = 1 / far(vec2(0, 1.2));
    // On a plane the two sides make up for each other, however much it leans.
    float bend = max(abs(left + right - 2 / here), abs(down + up - 2 / here)) * here;
    // A blade of grass has the far on both sides, a gap the near: nobody draws each of them.
    float thin = max(max(1 - max(left, right) * here, 1 - max(down, up) * here), max(min(left, right), min(down, up)) * here - 1);
    float line = smoothstep(0.012, 0.05, bend) * (1 - smoothstep(0.02, 0.06, thin)) * clamp(1.4 - here / 60, 0, 1);
    pixel = vec4(mix(textureLod(_MainTex, uv, 0).rgb, _Ink.rgb * _Ink.rgb, line * _Ink.a), 1);
}
