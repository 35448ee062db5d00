#shader UI/Default
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#keyword MASK_SHAPE
uniform sampler2D _MainTex = white;
varying vec4 tint;
varying vec4 look;                                      // u, v, colourfulness, exposure
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    look = vec4(vertexUv0.xy, vertexUv0.w, vertexUv1.w);
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    vec4 image = texture(_MainTex, look.xy);
#ifdef MASK_SHAPE
    if (image.a < 0.1) discard;
#endif
    pixel = image * tint;
    float grey = dot(pixel.rgb, vec3(0.2126, 0.7152, 0.0722));
    pixel.rgb = mix(vec3(grey), pixel.rgb, look.z) * look.w;
}
