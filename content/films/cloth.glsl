// A film shines by itself, but mist lies before it as before everything else.
#shader Films/Cloth
#include "give-way.glsl"
uniform sampler2D _MainTex = white;
uniform vec4 _MainTex_ST;
varying vec2 uv;
varying vec3 place;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    giveWay(place.y);
    pixel = vec4(fogged(texture(_MainTex, uv).rgb, place), 1);
}
#pass Shadow
