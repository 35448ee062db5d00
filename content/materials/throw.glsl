// The line of a throw: bright in its middle, and it fades at both ends.
#shader Bay/Throw
#queue 3110
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1, 0.86, 0.62, 1);
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    pixel = vec4(_Color.rgb, _Color.a * smoothstep(0, 0.03, uv.x) * smoothstep(0, 0.5, 0.5 - abs(uv.y - 0.5)) * (0.6 + 0.4 * sin(uv.x * 60 - camera.time * 6)));
}
