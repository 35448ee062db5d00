// What happens to the whole picture last: light spills over from what is bright, bright colours find room, then the colours of the look-up table and a dark rim.
#shader Lantern Bay/Post Effect
#depth always off
#cull off
#keyword RADIALBLUR_ON GRADED
uniform sampler2D _MainTex = white;
uniform int BLOOM_ON = 1;
uniform int VIGNETTE_ON = 1;
uniform int _BloomMode = 0;
uniform int _BloomMaxIterations = 5;
uniform int _HighPerformance = 0;
uniform float _BloomThreshold = 1;
uniform float _BloomIntensity = 0.8;
uniform float _BloomScatter = 0.7;
uniform float _VignetteStrength = 0.15;
uniform float _Exposure = 1;
uniform vec4 _RBWorldPos = vec4(0, 0, 0, 1);
uniform float _RadialBlurRange = 0;
uniform sampler2D _BloomTex = black;
uniform sampler2D _Lut = white;
varying vec2 uv;

#pass Final
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
// The table has room for all that is brighter than white, too; it goes by roots and holds roots, which are as even as the eye.
vec3 graded(vec3 colour) {
    vec3 c = sqrt(colour / (colour + 1)) * 31;
    float slice = floor(c.b);
    vec2 at = vec2(slice * 32 + c.r + 0.5, c.g + 0.5) / vec2(1024, 32);
    vec3 low = textureLod(_Lut, at, 0).rgb, high = textureLod(_Lut, at + vec2(32.0 / 1024, 0), 0).rgb;
    vec3 root = mix(low, high, c.b - slice);
    return root * root;
}

void main() {
#ifdef RADIALBLUR_ON
    vec4 clip = toClip(_RBWorldPos.xyz);
    vec2 away = ((clip.w > 0 ? clip.xy / clip.w * 0.5 + 0.5 : vec2(0.5)) - uv) * _RadialBlurRange;
    vec3 c = vec3(0);
    for (int i = 0; i < 6; i++) c += textureLod(_MainTex, uv + away * i / 6, 0).rgb / 6;
#else
    vec3 c = texelFetch(_MainTex, ivec2(gl_FragCoord.xy), 0).rgb;
#endif
    if (BLOOM_ON != 0) c += textureLod(_BloomTex, uv, 0).rgb * _BloomIntensity;
    c = clamp(c * _Exposure, 0, 1e4);
#ifdef GRADED
    c = graded(c);
#endif
    if (VIGNETTE_ON != 0) { vec2 rim = uv - 0.5; c *= 1 - _VignetteStrength * smoothstep(0.12, 0.6, dot(rim, rim)); }
    pixel = vec4(c, 1);
}

#pass Bright
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 step = 1 / vec2(textureSize(_MainTex, 0));
    vec3 c = vec3(0);
    for (int i = 0; i < 4; i++) c += min(textureLod(_MainTex, uv + step * (vec2(i & 1, i >> 1) * 2 - 1), 0).rgb, vec3(8)) / 4;
    float most = max(c.r, max(c.g, c.b)), soft = clamp(most - _BloomThreshold + 0.25, 0, 0.5);
    pixel = vec4(c * max(soft * soft, most - _BloomThreshold) / max(most, 1e-4), 1);
}

#pass Down
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 step = 1 / vec2(textureSize(_MainTex, 0));
    vec3 c = textureLod(_MainTex, uv, 0).rgb * 4;
    for (int i = 0; i < 4; i++) c += textureLod(_MainTex, uv + step * (vec2(i & 1, i >> 1) * 2 - 1), 0).rgb;
    pixel = vec4(c / 8, 1);
}

// What is smaller is spread over what is larger.
#pass Up
#blend source-alpha 1-source-alpha
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 step = 0.5 / vec2(textureSize(_MainTex, 0));
    vec3 c = vec3(0);
    for (int i = 0; i < 4; i++) c += textureLod(_MainTex, uv + step * (vec2(i & 1, i >> 1) * 2 - 1), 0).rgb / 4;
    pixel = vec4(c, _BloomScatter);
}
