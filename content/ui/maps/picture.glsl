// Pictures and icons of maps. Beyond the edge of a picture lies nothing.
#shader UI/Map
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2D _MainTex = white;
uniform vec4 _MainTex_ST = vec4(1, 1, 0, 0);
uniform colour _Color = vec4(1, 1, 1, 1);
varying vec4 tint;
varying vec4 look;                                      // u, v, colourfulness, exposure
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    look = vec4(vertexUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw, vertexUv0.w, vertexUv1.w);
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    pixel = texture(_MainTex, look.xy) * tint * _Color;
    vec2 inside = step(abs(look.xy - 0.5), vec2(0.5));
    pixel.a *= inside.x * inside.y;
    pixel.rgb = mix(vec3(dot(pixel.rgb, vec3(0.2126, 0.7152, 0.0722))), pixel.rgb, look.z) * look.w;
}
