// A turning circle of signs, drawn on the ground.
#shader Bay/Rune
#queue 2900
#cull off
#depth less-equal off
#blend source-alpha one
uniform colour _Color = vec4(0.36, 0.86, 0.82, 1);
uniform float _PastTime = 1000;                         // seconds since somebody began to draw it
#include limits.glsl

varying vec2 uv;
varying vec3 place;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
#include signs.glsl

void main() {
    // It is drawn once round, and shines where the pen is.
    float ahead = _PastTime * 0.4 - fract(atan(uv.x, uv.y) / 6.2831853), pen = smoothstep(0.06, 0, ahead) * step(0, ahead);
    pixel = limited(vec4(_Color.rgb * (1 + 2 * pen), signsAt(uv) * smoothstep(0, 0.01, ahead)), place);
}
