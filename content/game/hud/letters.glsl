// Letters over the world, and the plain ground behind them, whose quads have 1 as their third number.
#shader HUD/Letters
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#include text.glsl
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
void main() { pixel = place.z > 0.5 ? tint : textPixel(place.xy, tint, 0); }
