// Ropes and wires. From afar they would break into dashes: each pixel is covered as far as they fill it, so they only get clearer. For cylinders that are
// open at their ends.
#shader Bay/Rope
#queue 2900
#depth less-equal off
#blend source-alpha 1-source-alpha
#include "give-way.glsl"
uniform float _Radius = 0.0125;                         // metres
uniform float _Alpha = 1;                               // of a figure that holds it
varying vec3 place;
varying vec3 tint;
varying vec2 across;                                    // pixels from the middle, and to the edge
#pass Forward
#vertex
void main() {
    vec3 normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    // Too thin for shadows and lamps to be seen on them.
    tint = vertexColour.rgb * (ambientAt(normal) * light._IndirectLightScale.x + light.sunColour.rgb * max(dot(normal, light.sunDirection.xyz), 0));
    vec3 along = cross(normal, toWorldDirection(vertexTangent.xyz)), side = normalize(cross(along, place - camera.position) + vec3(0, 1e-6, 0));
    float up = length(vec3(camera.toClip[0].y, camera.toClip[1].y, camera.toClip[2].y)), pixel = 2 * toClip(place).w / (up * camera.size.y);
    float edge = _Radius / pixel, drawn = (edge + 0.5) * 1.5;           // a square one is narrower than it is from corner to corner
    across = vec2(dot(normal, side) * drawn, edge);
    gl_Position = toClip(place + normal * (drawn * pixel - _Radius));
}
#fragment
void main() {
    giveWay(place.y);
    float covered = clamp(across.y + 0.5 - abs(across.x), 0, min(across.y * 2, 1));
    pixel = vec4(fogged(tint, place), covered * _Alpha);
}
