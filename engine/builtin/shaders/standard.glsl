#shader Standard
#stencil _StencilRef _StencilComp keep
#include "give-way.glsl"
uniform sampler2D _MainTex = white;
uniform vec4 _MainTex_ST;
uniform int _StencilRef = 0;                // models inside panels show only where this stands
uniform int _StencilComp = 0;
instance colour _Color = vec4(1);
uniform colour _Glow = vec4(0);
uniform float _Gloss = 0;                   // how much of the surroundings it mirrors where one looks straight at it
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
    thinOut();
    gl_Position = toClip(place);
}
#fragment
#include "many-lamps.glsl"
void main() {
    giveWay(place.y);
    pixel = texture(_MainTex, uv) * tint;
    vec3 seen = litAt(pixel.rgb, place, normal, 0) + pixel.rgb * manyLampsAt(place, normal) + _Glow.rgb;
    if (_Gloss > 0) {
        vec3 n = normalize(normal), ray = normalize(place - camera.position);
        seen = mix(seen, mirroredAt(insideOfRoom(place, reflect(ray, n))), mix(_Gloss, 1, pow(1 - max(dot(n, -ray), 0), 5)));
    }
    pixel.rgb = fogged(seen, place);
}
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
