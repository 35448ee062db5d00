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
// So many pixels to the left and right, below and above: how near that is, against here.
vec4 beside(float pixels, float here) { return here / vec4(far(vec2(-pixels, 0)), far(vec2(pixels, 0)), far(vec2(0, -pixels)), far(vec2(0, pixels))); }
// On a plane the two sides make up for each other, however much it leans.
float bend(vec4 sides) { return max(abs(sides.x + sides.y - 2), abs(sides.z + sides.w - 2)); }
void main() {
    float here = far(vec2(0));
    vec4 close = beside(1.2, here), wide = beside(2.4, here);
    // Where something ends it is the same a pixel farther out. Where the ground only gets steeper it is twice as much there.
    float ends = 2 * bend(close) - bend(wide);
    // A twig has the far on both sides, a gap the near: nobody draws each of them.
    float thin = max(max(1 - max(close.x, close.y), 1 - max(close.z, close.w)), max(min(close.x, close.y), min(close.z, close.w)) - 1);
    float line = smoothstep(0.012, 0.05, ends) * (1 - smoothstep(0.02, 0.06, thin)) * clamp(1.4 - here / 60, 0, 1);
    pixel = vec4(mix(textureLod(_MainTex, uv, 0).rgb, _Ink.rgb * _Ink.rgb, line * _Ink.a), 1);
}
