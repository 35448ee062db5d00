// Ropes and wires. From afar they would break into dashes: they stay about as wide as a pixel, and are the clearer the thinner they should be.
#shader Bay/Rope
#queue 2900
#depth less-equal off
#blend source-alpha 1-source-alpha
#include "give-way.glsl"
uniform float _Radius = 0.0125;                         // metres; normals lead away from the middle
uniform float _Alpha = 1;                               // of a figure that holds it
varying vec3 normal;
varying vec3 place;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    float up = length(vec3(camera.toClip[0].y, camera.toClip[1].y, camera.toClip[2].y)), pixel = 2 * toClip(place).w / (up * camera.size.y);
    float least = max(_Radius, 0.75 * pixel);           // a square one is narrower than it is from corner to corner
    tint = vec4(vertexColour.rgb, _Alpha * _Radius / least);
    gl_Position = toClip(place + normal * (least - _Radius));
}
#fragment
#include "many-lamps.glsl"
void main() {
    giveWay(place.y);
    pixel = vec4(fogged(tint.rgb * (lightAt(place, normal) + manyLampsAt(place, normal)), place), tint.a);
}
