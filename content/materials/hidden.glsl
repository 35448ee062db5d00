// A figure where something stands before it: its colour in stripes. Its own clothes and hair hide nothing.
#shader Lantern Bay/Hidden
#include bones.glsl
uniform colour _Color = vec4(1);
uniform float _Alpha = 1;
#pass Forward
#depth greater off
#blend source-alpha 1-source-alpha
#stencil 64 not-equal replace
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
#include own-shape.glsl
#stencil 64 always replace
