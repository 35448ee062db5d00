#shader Standard
uniform sampler2D _MainTex = white;
uniform vec4 _MainTex_ST;
uniform colour _Color = vec4(1);
uniform colour _Glow = vec4(0);
varying vec2 uv;
varying vec3 normal;
varying vec3 place;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    tint = vertexColour * _Color;
    gl_Position = toClip(place);
}
#fragment
void main() {
    pixel = texture(_MainTex, uv) * tint;
    pixel.rgb = fogged(pixel.rgb * lightAt(place, normal) + _Glow.rgb, place);
}
#pass Shadow
