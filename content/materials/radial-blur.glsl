// Draws the picture several times over itself, each time larger round a point.
#shader Lantern Bay/Radial Blur
#depth always off
#cull off
uniform sampler2D _MainTex = white;
uniform float _BlurRange = 0;
uniform int _LoopCount = 2;
uniform float _X = 0.5;
uniform float _Y = 0.5;
varying vec2 uv;
#pass Forward
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 away = (vec2(_X, _Y) - uv) * _BlurRange;
    vec3 sum = vec3(0);
    int count = clamp(_LoopCount, 1, 32);
    for (int i = 0; i < count; i++) sum += textureLod(_MainTex, uv + away * i / count, 0).rgb;
    pixel = vec4(sum / count, 1);
}
