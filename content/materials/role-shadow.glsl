// The soft shadows of figures, all at once: each darkens what lies in its box, steps and slopes too.
#shader Lantern Bay/Role Shadow
#queue 2900
#cull front
#depth always off
#blend source-alpha 1-source-alpha
readonly buffer RoleTSRBuffer { vec4 roleShadow[]; };
uniform sampler2D _CameraDepthTexture = white;
uniform colour _Color = vec4(0.12, 0.12, 0.24, 0.55);
uniform float _IsFlat = 0;
varying vec4 place;                         // its middle, and how dark it is
varying vec3 right;                         // it lies level, however its figure leans
varying vec3 size;
varying vec2 flatAt;
vec3 turned(vec4 q, vec3 v) { return v + 2 * cross(q.xyz, cross(q.xyz, v) + q.w * v); }
#pass Forward
#vertex
void main() {
    int at = instanceNumber;
    place = roleShadow[at];
    right = turned(roleShadow[256 + at], vec3(1, 0, 0));
    right = normalize(vec3(right.x + 1e-5, 0, right.z));
    size = roleShadow[512 + at].xyz;
    flatAt = vertexPosition.xy * 2;
    vec3 corner = vertexPosition * size;
    gl_Position = toClip(place.xyz + right * corner.x + vec3(right.z, 0, -right.x) * corner.y + vec3(0, corner.z, 0));
}
#fragment
void main() {
    vec2 at = flatAt;
    float fade = 1;
    if (_IsFlat == 0) {
        vec2 seen = gl_FragCoord.xy / camera.size;
        vec3 way = placeOf(seen, textureLod(_CameraDepthTexture, seen, 0).r) - place.xyz;
        at = vec2(dot(way, right), dot(way, vec3(right.z, 0, -right.x))) / size.xy * 2;
        fade = clamp((1 - abs(way.y) / size.z * 2) * 3, 0, 1);
    }
    float soft = clamp(1 - length(at), 0, 1);
    if (soft * fade <= 0) discard;
    pixel = vec4(_Color.rgb, _Color.a * place.w * fade * soft * soft * (3 - 2 * soft));
}
