// The edges of a figure whose shape was drawn before: its rim, and where one part of it lies before another.
#shader Bay/Inner Edges
#depth always off
#cull off
uniform sampler2D _OmiOutlineMask = black;
uniform colour _EdgeColor = vec4(1);
uniform float _Radius = 2;
varying vec2 uv;
#pass Forward
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
vec3 at(vec2 way) { return textureLod(_OmiOutlineMask, uv + way * _Radius / vec2(textureSize(_OmiOutlineMask, 0)), 0).rgb; }
void main() {
    vec3 across = at(vec2(1, 1)) + 2 * at(vec2(1, 0)) + at(vec2(1, -1)) - at(vec2(-1, 1)) - 2 * at(vec2(-1, 0)) - at(vec2(-1, -1));
    vec3 up = at(vec2(1, 1)) + 2 * at(vec2(0, 1)) + at(vec2(-1, 1)) - at(vec2(1, -1)) - 2 * at(vec2(0, -1)) - at(vec2(-1, -1));
    vec3 edge = sqrt(across * across + up * up) * vec3(0.5, 0.2, 0.2);
    pixel = vec4(_EdgeColor.rgb * clamp(max(edge.r, edge.g + edge.b - 0.15), 0, 1), 1);
}
