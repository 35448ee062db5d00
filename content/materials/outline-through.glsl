// An outline that is seen through walls, too: the figure marks its own shape, the ring round it is drawn wherever that mark isn't,
// and the mark goes again. Each of the three passes is drawn for all figures before the next.
#shader Bay/Outline Through Walls
#include bones.glsl
#include lean.glsl
#depth always off
uniform colour _OutlineColor = vec4(1, 0.7, 0.35, 1);
uniform float _Outline = 1;                             // how thick: 1 is 15 mm, and more from afar
uniform float _Alpha = 1;
#pass Forward
#cull front
#stencil 32 not-equal keep
#vertex
void main() {
    bend();
    vec3 place = toWorld(vertexPosition);
    gl_Position = toLeaningClip(place + toWorldDirection(vertexNormal) * _Outline * max(0.015, 0.0028 * distance(place, camera.position)));
}
#fragment
void main() {
    if (_Alpha < 0.5) discard;
    pixel = vec4(_OutlineColor.rgb, 1);
}
#pass Mark
#colour off
#stencil 32 always replace
#vertex
void main() {
    bend();
    gl_Position = toLeaningClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = vec4(0); }
#pass End
#colour off
#stencil 0 always replace
#vertex
void main() {
    bend();
    gl_Position = toLeaningClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = vec4(0); }
