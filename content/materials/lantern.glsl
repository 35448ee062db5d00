// Paper round a flame. By day it is dark; lit, it is brightest in the middle, glows orange towards its rim, and shows its ribs.
#shader Bay/Lantern
#include "give-way.glsl"
instance colour _Color = vec4(1);
instance colour _Glow = vec4(0);                         // the colour of its flame, as bright as the hour makes it: below half of the light of an evening it is out
varying vec3 normal;
varying vec3 place;
varying vec3 tint;
varying vec3 own;                                       // how its paper bends, whichever way it hangs
#pass Forward
#vertex
void main() {
    normal = toWorldDirection(vertexNormal);
    own = vertexNormal;
    place = toWorld(vertexPosition);
    tint = vertexColour.rgb * _Color.rgb;
    gl_Position = toClip(place);
}
#fragment
#include "many-lamps.glsl"
const float ribs = 5;                                   // from the middle to an end

void main() {
    giveWay(place.y);
    vec3 n = normalize(normal), ray = normalize(camera.position - place);
    float high = asin(clamp(normalize(own).y, -1, 1)) / 1.5708 * ribs + 0.5, line = abs(fract(high) - 0.5);
    float rib = (1 - smoothstep(0.06, 0.06 + max(fwidth(high), 0.05), 0.5 - line)) * clamp(1 - fwidth(high) * 1.6, 0, 1);
    vec3 paper = tint * vec3(0.62, 0.4, 0.33) * (1 - 0.45 * rib);
    float bright = max(_Glow.r, max(_Glow.g, _Glow.b)), burns = smoothstep(0.2, 0.75, bright), heart = pow(max(dot(n, ray), 0), 2.2);
    vec3 hue = _Glow.rgb / max(bright, 1e-3), flame = mix(hue * vec3(0.78, 0.62, 0.59), 1.5 * pow(hue, vec3(0.43)), heart) * (1 - 0.35 * rib * (1 - 0.5 * heart));
    vec3 seen = litAt(paper, place, n, 0) + paper * manyLampsAt(place, n);
    pixel = vec4(fogged(mix(seen, flame, burns), place), 1);
}
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
