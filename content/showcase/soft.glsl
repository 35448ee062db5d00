#shader Showcase/Soft
#depth always off
#cull off
uniform sampler2D _MainTex = white;
uniform vec4 _Way = vec4(1, 0, 0, 0);
uniform float _Reach = 7;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexPosition.xy;
    gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1);
}
#fragment
void main() {
    float soft = smoothstep(0.2, 0.5, abs(uv.y - 0.47));
    vec2 step = _Way.xy / vec2(textureSize(_MainTex, 0)) * soft * _Reach / 4;
    vec3 sum = textureLod(_MainTex, uv, 0).rgb * 0.2;
    for (int i = 1; i <= 4; i++) sum += (textureLod(_MainTex, uv + step * i, 0).rgb + textureLod(_MainTex, uv - step * i, 0).rgb) * (0.16 - 0.024 * i);
    pixel = vec4(sum / (0.2 + 2 * (0.136 + 0.112 + 0.088 + 0.064)), 1);
}
