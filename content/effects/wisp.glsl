// Smoke as a band: soft at its sides, lit by the sky and the evening.
#shader Bay/Wisp
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1);
#include limits.glsl

varying vec2 uv;
varying vec3 place;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy;
    tint = vertexColour * _Color;
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    float side = uv.y * 2 - 1, soft = 1 - side * side;
    pixel = limited(vec4(fogged(tint.rgb * (ambientAt(vec3(0, 1, 0)) + light.sunColour.rgb * 0.35), place), tint.a * soft * soft * smoothstep(0, 0.08, uv.x)), place);
}
