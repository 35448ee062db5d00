// The looking glass on the quay. What is seen in it was drawn once, on an evening, and takes the colour of the hour.
#shader Town/Glass
#include "give-way.glsl"
uniform sampler2D _Seen = white;                        // as wide as 16 : 9, 48 degrees high, and from 13 degrees above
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
    giveWay();
    vec3 n = normalize(normal), way = reflect(normalize(place - camera.position), n), up = vec3(0, 1, 0);
    vec3 front = normalize(vec3(n.x, 0, n.z)), ahead = front * 0.974 - up * 0.225, above = up * 0.974 + front * 0.225;
    vec2 at = vec2(dot(way, cross(up, front)) / 0.792, dot(way, above) / 0.445) / max(dot(way, ahead), 0.1);
    vec3 seen = texture(_Seen, at * 0.5 + 0.5).rgb * light.fogColour.rgb / vec3(0.811, 0.558, 0.388);
    pixel = vec4(fogged(seen * vec3(0.68, 0.76, 0.8), place), 1);
}
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
