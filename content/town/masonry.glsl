// What people have built of stone: slabs where one walks, and courses of blocks in walls.
#shader Town/Masonry
varying vec3 normal;
varying vec3 place;
varying vec3 tint;
#pass Forward
#vertex
void main() {
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    tint = vertexColour.rgb;
    gl_Position = toClip(place);
}
#fragment
#include "many-lamps.glsl"
float chance(vec2 at) { return fract(sin(dot(at, vec2(12.9898, 78.233))) * 43758.5453); }

void main() {
    bool isFloor = abs(normal.y) > 0.6;
    vec2 size = isFloor ? vec2(1.5, 1.1) : vec2(1.3, 0.6);
    vec2 at = (isFloor ? place.xz : vec2(abs(normal.x) > abs(normal.z) ? place.z : place.x, place.y)) / size;
    vec2 covers = fwidth(at);                           // by a pixel: joints that are finer would flicker
    at.x += chance(vec2(floor(at.y), 7));
    vec2 block = floor(at), edge = 0.5 - abs(at - block - 0.5);
    float joint = 1 - min(smoothstep(0, 0.03 + covers.x, edge.x), smoothstep(0, 0.05 + covers.y, edge.y));
    float seen = 1 - smoothstep(0.1, 0.5, max(covers.x, covers.y));
    vec3 colour = tint * (1 + seen * (0.16 * (chance(block) - 0.5) - 0.2 * joint) + 0.12 * (patchesAt(place.xz * 0.7 + place.y) - 0.5));
    pixel = vec4(fogged(litAt(colour, place, normal, 0) + colour * manyLampsAt(place, normal), place), 1);
}
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
