#shader UI/Text
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#keyword MASK_SHAPE
#include "text.glsl"
varying vec4 tint;
varying vec4 look;                                      // u, v, weight, colourfulness
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    look = vertexUv0;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    pixel = textPixel(look.xy, tint, look.z);
#ifdef MASK_SHAPE
    if (pixel.a < 0.1) discard;
#endif
    pixel.rgb = mix(vec3(dot(pixel.rgb, vec3(0.2126, 0.7152, 0.0722))), pixel.rgb, look.w);
}
