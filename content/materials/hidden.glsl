// A figure where something stands before it: its colour in stripes.
#shader Lantern Bay/Hidden
#include bones.glsl
#depth greater off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1);
uniform float _Alpha = 1;
#pass Forward
#vertex
void main() {
    bend();
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    if (int(gl_FragCoord.x + gl_FragCoord.y) % 6 < 3) discard;
    pixel = vec4(_Color.rgb, _Color.a * _Alpha);
}
