// A turning circle of signs, drawn on the ground.
#shader Bay/Rune
#queue 2900
#cull off
#depth less-equal off
#blend source-alpha one
uniform colour _Color = vec4(0.36, 0.86, 0.82, 1);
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

void main() { pixel = limited(vec4(_Color.rgb, signsAt(uv)), place); }
