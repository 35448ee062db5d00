// Blurs in two ways: pass 0 for pictures that get smaller, pass 1 for those that grow again.
#shader Lantern Bay/Dual Kawase
#depth always off
#cull off
uniform sampler2D _MainTex = white;
uniform float _Offset = 1.5;
varying vec2 uv;
#pass Down
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 step = _Offset * 0.5 / vec2(textureSize(_MainTex, 0));
    vec3 sum = textureLod(_MainTex, uv, 0).rgb * 4;
    for (int i = 0; i < 4; i++) sum += textureLod(_MainTex, uv + step * (vec2(i & 1, i >> 1) * 2 - 1), 0).rgb;
    pixel = vec4(sum / 8, 1);
}
#pass Up
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 step = _Offset * 0.5 / vec2(textureSize(_MainTex, 0));
    vec3 sum = vec3(0);
    for (int i = 0; i < 4; i++) {
        vec2 corner = vec2(i & 1, i >> 1) * 2 - 1, side = vec2(i < 2 ? corner.x : 0, i < 2 ? 0 : corner.x) * 2;
        sum += textureLod(_MainTex, uv + step * corner, 0).rgb * 2 + textureLod(_MainTex, uv + step * side, 0).rgb;
    }
    pixel = vec4(sum / 12, 1);
}
