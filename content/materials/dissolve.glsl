// A surface that goes from a point outwards, with a glowing rim.
#shader Lantern Bay/Dissolve
#cull off
#keyword _DISSOLVEMAP_ON
uniform colour _Glow = vec4(0);
uniform sampler2D _RimDissolveMap = grey;
uniform vec4 _RimDissolveMap_ST;
uniform vec4 _beginWorldPos;
uniform vec4 _endWorldPos = vec4(1);
uniform vec4 _LocalPosition;
uniform colour _RimColor = vec4(1);
uniform colour _Rim2Color = vec4(1);
uniform colour _BrightColor = vec4(1);
uniform float _DissolveIntenstiy = 0.1;
uniform float _DissolveValue;
uniform float _RimMin;
uniform float _RimMax = 0.1;
uniform float _RimReverse;
varying vec3 normal;
varying vec3 place;
varying vec4 tint;

#ifdef engine_FRAGMENT
// How far a place is from the edge that goes on: below 0 it has gone.
float leftAt(vec3 place) {
    vec2 at = (place.xy + place.zx * 0.7) * _RimDissolveMap_ST.xy + _RimDissolveMap_ST.zw;
    float far = distance(place, _LocalPosition.xyz) / max(distance(_beginWorldPos.xyz, _endWorldPos.xyz), 0.01);
    if (_RimReverse > 0) far = 1 - far;
    // Beyond the ends by what the map moves the edge, so that 0 is all there and 1 all gone.
    return far + (texture(_RimDissolveMap, at).r - 0.5) * _DissolveIntenstiy * 2 - mix(-_DissolveIntenstiy - _RimMax, 1 + _DissolveIntenstiy, _DissolveValue);
}
#endif

#pass Forward
#vertex
void main() {
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    tint = vertexColour;
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec3 seen = litAt(tint.rgb, place, normal, 0) + _Glow.rgb;
#ifdef _DISSOLVEMAP_ON
    float left = leftAt(place);
    if (left < 0) discard;
    float rim = 1 - smoothstep(_RimMin, max(_RimMax, _RimMin + 0.001), left);
    seen = mix(seen, mix(_Rim2Color.rgb, _RimColor.rgb, rim) + _BrightColor.rgb * step(0.85, rim), rim);
#endif
    pixel = vec4(fogged(seen, place), 1);
}
#pass Shadow
#vertex
void main() {
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
#ifdef _DISSOLVEMAP_ON
    if (leftAt(place) < 0) discard;
#endif
}
