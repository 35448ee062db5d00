// A wall of light: bands that rise, brighter at the foot.
#shader Bay/Shield
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha one
instance colour _BaseColor = vec4(0.37, 0.88, 0.82, 1);
instance colour _DiffuseColor = vec4(1);
#include limits.glsl

varying vec2 uv;
varying vec3 place;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy;
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    float bands = 0.5 + 0.5 * sin(uv.y * 34 + camera.time * 3 + sin(uv.x * 25.13) * 1.5);
    float foot = uv.y * uv.y, rim = smoothstep(0.97, 1.0, uv.y);
    pixel = limited(vec4(_BaseColor.rgb * _DiffuseColor.rgb, _BaseColor.a * _DiffuseColor.a * (foot * (0.25 + 0.55 * bands) + rim)), place);
}
