// The looking glass on the quay. What is seen in it was drawn once, on an evening, and takes the colour of the hour.
#shader Town/Glass
#include "give-way.glsl"
uniform sampler2D _Seen = white;                        // as wide as 16 : 9, 48 degrees high, and from 13 degrees above
const float edge = 0.62;                                // how far it reaches to a side, as an angle: beyond it goes on as its own mirror image
varying vec3 normal;
varying vec3 place;
#pass Forward
#vertex
void main() {
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    giveWay(place.y);
    vec3 n = normalize(normal), way = reflect(normalize(place - camera.position), n), up = vec3(0, 1, 0);
    vec3 front = normalize(vec3(n.x, 0, n.z));
    float turned = mod(atan(dot(way, cross(up, front)), dot(way, front)) / edge + 1, 4), side = (turned < 2 ? turned - 1 : 3 - turned) * edge;
    vec2 level = vec2(sin(side), cos(side)) * length(way.xz);
    vec2 at = vec2(level.x / 0.792, (way.y * 0.974 + level.y * 0.225) / 0.445) / max(level.y * 0.974 - way.y * 0.225, 0.1);
    vec3 seen = texture(_Seen, at * 0.5 + 0.5).rgb * light.fogColour.rgb / vec3(0.811, 0.558, 0.388);
    pixel = vec4(fogged(seen * vec3(0.68, 0.76, 0.8), place), 1);
}
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
