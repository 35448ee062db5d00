#shader UI/Text
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#include "text.glsl"
varying vec4 tint;
varying vec3 place;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    place = vertexUv0.xyz;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = textPixel(place.xy, tint, place.z); }
