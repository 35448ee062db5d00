// People and what they wear: painted like the town, in colours that each part chooses. Vertices say by their opacity which of them dyes
// them: 1 none, 0.8 cloth, 0.6 trim, 0.4 skin, 0.2 hair, 0.1 an eye, of which only a line stays while it is closed.
#shader Bay/Character
#stencil _StencilRef _StencilComp keep
#include bones.glsl
uniform sampler2D _BaseMap = white;
uniform int _StencilRef = 0;                            // inside a panel it shows only where this stands
uniform int _StencilComp = 0;
instance colour _Cloth = vec4(1);
instance colour _Trim = vec4(1);
instance colour _Skin = vec4(0.93, 0.73, 0.56, 1);
instance colour _Hair = vec4(0.35, 0.23, 0.18, 1);
instance vec4 _Sequence = vec4(2, 2, 0, 0);              // which picture of the eyes is shown: the second one is closed

uniform colour _BaseColor = vec4(1);
uniform float _Alpha = 1;
uniform colour _GlitterColor = vec4(0, 0, 0, 1);
uniform int _GlitterToggle = 0;
uniform int _isBlackRole = 0;
uniform int _BeFrozen = 0;
uniform int _isStone = 0;
uniform colour _StoneBrightnessColor = vec4(0.72, 0.7, 0.66, 1);
uniform colour _StoneShadowskColor = vec4(0.36, 0.35, 0.42, 1);
uniform int _Selected = 0;
uniform colour _SelectedOutColor = vec4(1);
uniform float _FresnelOffset = 0.1;
uniform float _FresnelScale = 1.2;
uniform float _OpenGhost = 0;
uniform float _GhostDepth = 0;                          // metres that a copy counts as farther away, so that it never hides whom it follows

uniform float _Dissolve = 0;
uniform float _DissolveStrength = 0;                    // how much has gone: 1 is all
uniform colour _DissolveColor = vec4(1);
uniform sampler2D _StreamEffectTex = black;
uniform float _uvStreamEffectSpeedX = 0;
uniform float _uvStreamEffectSpeedY = 0;
uniform colour _StreamEffectColor = vec4(1);
uniform float _StreamEffectIntensity = 0;

#include lean.glsl

varying vec2 uv;
varying vec3 normal;
varying vec3 place;
varying vec3 tint;
varying float lid;                                      // 1 over an eye that is closed
varying vec3 own;                                       // the place on the figure itself, which patterns keep to

#ifdef engine_FRAGMENT
float hash(vec3 p) { return fract(sin(dot(p, vec3(12.9898, 78.233, 37.719))) * 43758.5453); }

float noise(vec3 p) {
    vec3 c = floor(p), f = fract(p);
    f = f * f * (3 - 2 * f);
    vec2 o = vec2(0, 1);
    return mix(mix(mix(hash(c), hash(c + o.yxx), f.x), mix(hash(c + o.xyx), hash(c + o.yyx), f.x), f.y),
        mix(mix(hash(c + o.xxy), hash(c + o.yxy), f.x), mix(hash(c + o.xyy), hash(c + o.yyy), f.x), f.y), f.z);
}

// How far a place on a figure that dissolves is from going: below 0 it has gone.
float leftAt(vec3 own) { return noise(own * 22) * 0.7 + noise(own * 61) * 0.3 - _DissolveStrength * 1.1 + 0.05; }
#endif

#pass Forward
#vertex
void main() {
    bend();
    int dye = int(vertexColour.a * 10 + 0.5);
    vec3 skin = _Skin.rgb;
    lid = dye == 1 && _Sequence.z >= 1 ? 1 : 0;
    tint = vertexColour.rgb * (dye == 8 ? _Cloth.rgb : dye == 6 ? _Trim.rgb : dye == 4 ? skin : dye == 2 ? _Hair.rgb : vec3(1));
    uv = vertexUv0.xy;
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    own = vertexPosition;
    gl_Position = toLeaningClip(place);
    if (_OpenGhost > 0) {
        vec4 behind = toClip(place + normalize(place - camera.position) * _GhostDepth);
        gl_Position.z = behind.z / behind.w * gl_Position.w;
    }
}
#fragment
#include "many-lamps.glsl"
#include "sun-depth.glsl"

vec3 lightOn(vec3 n) {
    keptOff = keptOffAt(place, n);
    return (untintedLightAt(place, n) + manyLampsAt(place, n)) * light._PlayerLightColor.rgb;
}

void main() {
    if (lid > 0.5 && abs(uv.y - 0.4) > 0.11) discard;
    vec3 n = normalize(normal), ray = normalize(camera.position - place);
    float edge = 1 - abs(dot(n, ray)), seen = _Alpha;
    if (_OpenGhost > 0) seen *= _BaseColor.a * (0.5 + 0.6 * edge);
    // Pixels go in a fine, even pattern, so that it needs no order among what is transparent.
    if (seen < 1 && seen <= sieved()) discard;
    float burns = 0;
    if (_Dissolve > 0) {
        float left = leftAt(own);
        if (left < 0) discard;
        burns = _DissolveStrength > 0 ? 1 - smoothstep(0, 0.09, left) : 0;
    }
    pixel.a = 1;
    if (_OpenGhost > 0) {
        pixel.rgb = fogged(_BaseColor.rgb * (0.45 + edge), place);
        return;
    }
    vec3 paint = texture(_BaseMap, uv).rgb * tint * _BaseColor.rgb;
    vec3 light = lightOn(n);
    if (_isStone > 0) paint = mix(_StoneShadowskColor.rgb, _StoneBrightnessColor.rgb, clamp(dot(paint, vec3(0.6, 1, 0.4)) + noise(own * 30) * 0.25 - 0.1, 0, 1));
    if (_BeFrozen > 0) paint = mix(paint, vec3(0.42, 0.68, 0.9), 0.65) + vec3(0.5, 0.7, 0.8) * pow(edge, 2) * (0.6 + 0.6 * noise(own * 34));
    vec3 colour = paint * light;
    if (_isBlackRole > 0) colour *= 0.06;
    colour += _GlitterColor.rgb;
    if (_GlitterToggle > 0) colour = mix(colour, vec3(1.3, 1.25, 1.1), 0.35 + 0.35 * sin(camera.time * 22));
    if (_StreamEffectIntensity > 0) colour += texture(_StreamEffectTex, uv + own.xy + vec2(_uvStreamEffectSpeedX, _uvStreamEffectSpeedY) * camera.time).rgb * _StreamEffectColor.rgb * _StreamEffectIntensity;
    if (_Selected > 0) colour += _SelectedOutColor.rgb * clamp(pow(edge, 2) * _FresnelScale + _FresnelOffset * edge, 0, 1);
    pixel.rgb = fogged(mix(colour, _DissolveColor.rgb * 2, burns), place);
}
#pass Shadow
#vertex
void main() {
    bend();
    own = vertexPosition;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { if (_Alpha < 1 && _Alpha <= sieved() || _Dissolve > 0 && leftAt(own) < 0) discard; }
