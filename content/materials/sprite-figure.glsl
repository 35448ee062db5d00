// Somebody painted: a picture that stands in the world as figures do. It can dissolve, be a ghost, have two lines round it, and show through what hides it.
#shader Bay/Painted figure
#queue 2450
#cull off
#include sprite-plane.glsl
uniform float _Dissolve = 0;
uniform float _DissolveStrength = 0;                    // how much has gone: 1 is all
uniform sampler2D _DissolveTex = white;                 // where it goes first: dark places
uniform colour _DissolveColor = vec4(1);
uniform float _OpenGhost = 0;
uniform colour _GhostColor = vec4(0.56, 0.82, 1, 0.5);
uniform float _OutlineWidth = 1;                        // pixels of the picture
uniform float _OutlineWidth2 = 0;
uniform float _OutlineAlpha = 0;
uniform float _OutlineAlpha2 = 0;
uniform colour _OutLineColor = vec4(1);
uniform colour _OutLineColor2 = vec4(1);
uniform colour _ObstructedColor = vec4(0);
uniform colour _ObstructedOutlineColor = vec4(0);
uniform float _DepthPlaneOffset = 0;                    // metres that it counts as nearer, so that a slope doesn't cut its feet
uniform float _Order = 0;                               // of those at one place the highest is in front

#ifdef engine_VERTEX
void standInOrder(vec2 beyond) {
    standUpright(beyond);
    vec4 nearer = toClip(place + normalize(camera.position - place) * (_DepthPlaneOffset + _Order * 0.002));
    gl_Position.z = nearer.z / nearer.w * gl_Position.w;
}
#else
// How much is painted at a place of the picture; beside it nothing is.
float paintedAt(vec2 at) {
    vec2 low = min(_SpriteUV.xy, _SpriteUV.zw), high = max(_SpriteUV.xy, _SpriteUV.zw);
    return any(lessThan(at, low)) || any(greaterThan(at, high)) ? 0 : textureLod(_MainTex, at, 0).a;
}

// Something is painted within so many pixels.
float paintedWithin(float reach) {
    vec2 pixel = 1 / vec2(textureSize(_MainTex, 0));
    float most = 0;
    for (int i = 0; i < 16; i++) most = max(most, paintedAt(uv + vec2(cos(i * 0.3927), sin(i * 0.3927)) * pixel * reach));
    return most;
}

float leftAt(vec2 at) {
    vec2 inside = (at - _SpriteUV.xy) / (_SpriteUV.zw - _SpriteUV.xy);
    float pattern = textureSize(_DissolveTex, 0).x > 8 ? texture(_DissolveTex, inside).r : patchesAt(inside * 30) * 0.7 + patchesAt(inside.yx * 83) * 0.3;
    return pattern - _DissolveStrength * 1.1 + 0.05;
}
#endif

#pass Forward
#vertex
void main() { standInOrder(vec2(0)); }
#fragment
void main() {
    vec4 seen = texture(_MainTex, uv);
    float there = seen.a * _Alpha * (_OpenGhost > 0 ? _GhostColor.a : 1), left = _Dissolve > 0 ? leftAt(uv) : 1;
    // What is half there lacks pixels in a fine, even pattern, and so needs no order among what is transparent.
    if (left < 0 || seen.a < 0.5 || there < 0.99 && there <= sieved()) discard;
    vec3 colour = _OpenGhost > 0 ? _GhostColor.rgb * (0.75 + dot(seen.rgb, vec3(0.3, 0.59, 0.11))) : seen.rgb * _Color.rgb * lightAt(place, vec3(0, 1, 0));
    if (_Dissolve > 0 && _DissolveStrength > 0) colour = mix(colour, _DissolveColor.rgb * 2, 1 - smoothstep(0, 0.09, left));
    pixel = vec4(fogged(colour, place), 1);
}

#pass HighLightOutline Forward
#blend source-alpha 1-source-alpha
#vertex
void main() {
    vec2 size = abs(_SpriteUV.zw - _SpriteUV.xy) * vec2(textureSize(_MainTex, 0));
    standInOrder((_OutlineWidth + _OutlineWidth2) / max(size, 1));
}
#fragment
void main() {
    if (_OutlineAlpha + _OutlineAlpha2 <= 0 || paintedAt(uv) > 0.5) discard;
    float inner = _OutlineAlpha * step(0.5, max(paintedWithin(_OutlineWidth), paintedWithin(_OutlineWidth * 0.5)));
    float outer = _OutlineAlpha2 * step(0.5, paintedWithin(_OutlineWidth + _OutlineWidth2));
    if (max(inner, outer) <= 0) discard;
    pixel = inner > 0 ? vec4(_OutLineColor.rgb, inner) : vec4(_OutLineColor2.rgb, outer);
}

// Only where something stands before it.
#pass Obstructed Forward
#depth greater off
#blend source-alpha 1-source-alpha
#vertex
void main() { standInOrder(vec2(0)); }
#fragment
void main() {
    if (max(_ObstructedColor.a, _ObstructedOutlineColor.a) <= 0 || paintedAt(uv) < 0.5) discard;
    vec2 pixelSize = _OutlineWidth * 3 / vec2(textureSize(_MainTex, 0));
    float inside = 1;
    for (int i = 0; i < 8; i++) inside = min(inside, paintedAt(uv + vec2(cos(i * 0.7854), sin(i * 0.7854)) * pixelSize));
    pixel = inside > 0.5 ? _ObstructedColor : _ObstructedOutlineColor;
}
