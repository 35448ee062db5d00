#shader Standard
#stencil _StencilRef _StencilComp keep
#keyword _OCCLUDE_FADEHALF_ON
uniform sampler2D _MainTex = white;
uniform vec4 _MainTex_ST;
uniform int _StencilRef = 0;                // models inside panels show only where this stands
uniform int _StencilComp = 0;
instance colour _Color = vec4(1);
uniform colour _Glow = vec4(0);
uniform float _Gloss = 0;                   // how much of the surroundings it mirrors where one looks straight at it
#ifdef _OCCLUDE_FADEHALF_ON
instance float _Occlude_FadeHalf_Intansity = 1;     // how much is left of something that stands in the way
#endif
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
#include "many-lamps.glsl"
void main() {
#ifdef _OCCLUDE_FADEHALF_ON
    // Pixels go in an even pattern, so that it needs no order among what is transparent.
    uvec2 at = uvec2(gl_FragCoord.xy), mixed = uvec2(at.x ^ at.y, at.y);
    if (_Occlude_FadeHalf_Intansity < (float((mixed.x & 1u) << 3 | (mixed.y & 1u) << 2 | (mixed.x & 2u) | (mixed.y & 2u) >> 1) + 0.5) / 16) discard;
#endif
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
