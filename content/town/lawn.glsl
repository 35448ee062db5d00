// Grass on what people have built: the same as on the meadows round it.
#shader Town/Lawn
uniform sampler2DArray _Grass = white;                  // light grass, and darker
varying vec3 normal;
varying vec3 place;
varying float shade;
#pass Forward
#vertex
void main() {
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    shade = vertexColour.g;
    gl_Position = toClip(place);
}
#fragment
#include "many-lamps.glsl"
#include "sun-depth.glsl"
void main() {
    vec2 at = place.xz / 5;                             // metres of a picture
    float dark = smoothstep(0.5, 0.9, patchesAt(place.xz * 0.4)), tone = patchesAt(place.xz * 1.3) + patchesAt(place.zx * 0.21) - 1;
    vec3 colour = mix(texture(_Grass, vec3(at, 0)).rgb, texture(_Grass, vec3(at, 1)).rgb, dark) * (1 + tone * vec3(0.3, 0.2, 0.12));
    colour *= min(shade / 0.46, 1);                     // the feet of hills are darker
    keptOff = keptOffAt(place, normalize(normal));      // as on the meadows round it
    // Of edges that are finer than a pixel the top counts in snow: others would be dotted lines.
    vec3 seen = normal + vec3(0, 4 * light._SnowTransition.x * fwidth(normal.y), 0);
    vec3 lit = litAt(colour, place, seen, 1);
    pixel = vec4(fogged(lit + colour * manyLampsAt(place, normal), place), 1);
}
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
