// How far somebody sees: a square on the ground with a bright line around it.
#shader Showcase/Sight
#queue 2900
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1);
uniform float _Size = 20;                   // metres from side to side
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    vec2 inside = (0.5 - abs(uv - 0.5)) * _Size;
    float line = 1 - smoothstep(0.25, 0.45, min(inside.x, inside.y));
    pixel = vec4(_Color.rgb, mix(0.2, 0.95, line));
}
