// The outline of a figure where something stands before it. First the figure marks its own shape, then the ring round that is drawn.
#shader Bay/Outline Behind Walls
#include bones.glsl
uniform colour _OutlineColor = vec4(1, 0.7, 0.35, 1);
uniform float _Outline = 1;                             // how thick: 1 is 15 mm, and more from afar
#pass Mark
#colour off
#depth always off
#stencil 64 always replace
#vertex
void main() {
    bend();
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = vec4(0); }
#pass Ring
#cull front
#depth greater off
#stencil 64 not-equal keep
#vertex
void main() {
    bend();
    vec3 place = toWorld(vertexPosition), way = camera.position - place;
    float far = length(way);
    place += toWorldDirection(vertexNormal) * _Outline * max(0.015, 0.004 * far);
    // Compared as if it stood nearer: the ground at its feet and the grass round them hide nothing.
    vec4 nearer = toClip(place + way / far * min(0.6, far / 2));
    gl_Position = toClip(place);
    gl_Position.z = nearer.z / nearer.w * gl_Position.w;
}
#fragment
void main() { pixel = vec4(_OutlineColor.rgb, 1); }
