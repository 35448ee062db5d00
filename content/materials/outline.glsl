// The same figure a little larger and turned inside out: what looks out behind all of it is its outline.
#shader Bay/Outline
#include bones.glsl
uniform colour _OutlineColor = vec4(1, 0.7, 0.35, 1);
uniform float _Outline = 1;                             // how thick: 1 is 15 mm
uniform float _Alpha = 1;
#pass Forward
#cull front
#stencil 63 not-equal keep
#vertex
void main() {
    bend();
    vec3 place = toWorld(vertexPosition);
    gl_Position = toClip(place + toWorldDirection(vertexNormal) * _Outline * 0.015);
}
#fragment
void main() {
    if (_Alpha < 0.5) discard;
    pixel = vec4(_OutlineColor.rgb, 1);
}
#include own-shape.glsl
#stencil 63 always replace
