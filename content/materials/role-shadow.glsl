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
varying vec4 turn;
varying vec3 size;
varying vec2 flatAt;
vec3 turned(vec4 q, vec3 v) { return v + 2 * cross(q.xyz, cross(q.xyz, v) + q.w * v); }
#pass Forward
#vertex
void main() {
    int at = instanceNumber;
    place = roleShadow[at];
    turn = roleShadow[256 + at];
    size = roleShadow[512 + at].xyz;
    flatAt = vertexPosition.xy * 2;
    // A flat one lies on its back.
    vec3 corner = _IsFlat > 0 ? vec3(vertexPosition.x, 0, vertexPosition.y) : vertexPosition;
    gl_Position = toClip(place.xyz + turned(turn, corner * (_IsFlat > 0 ? size.xzy : size)));
}
#fragment
void main() {
    vec2 at = flatAt;
    float fade = 1;
    if (_IsFlat == 0) {
        vec2 seen = gl_FragCoord.xy / camera.size;
        vec3 own = turned(vec4(-turn.xyz, turn.w), placeOf(seen, textureLod(_CameraDepthTexture, seen, 0).r) - place.xyz) / size * 2;
        at = own.xy;
        fade = clamp((1 - abs(own.z)) * 3, 0, 1);
    }
    float soft = clamp(1 - length(at), 0, 1);
    if (soft * fade <= 0) discard;
    pixel = vec4(_Color.rgb, _Color.a * place.w * fade * soft * soft * (3 - 2 * soft));
}
