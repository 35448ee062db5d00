// A veil that moves: a texture under a mask. Scripts shift both, open it like a fan, bend it and let it dissolve.
#shader Bay/Veil
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha one
uniform sampler2D _MainTex = white;
uniform vec4 _MainTex_ST;
uniform sampler2D _MaskTex = white;
uniform vec4 _MaskTex_ST;
uniform vec4 _DissolveTex_ST = vec4(1, 1, 0, 0);        // last: how much has gone
instance colour _BaseColor = vec4(1);
instance colour _DiffuseColor = vec4(1);
instance vec4 _UVSpeed = vec4(0, 0, 1, 1);              // textures a second, and how often it is repeated
uniform float _VTF_Intencity = 0;                       // metres that bright parts stand out
uniform float _SectorAngle = 360;
uniform float _SectorInnerRadius = 0;
uniform colour _DissolveColor = vec4(1, 0.8, 0.5, 1);
uniform float _DissolveStrength = 0;
#include limits.glsl

varying vec2 uv;
varying vec3 place;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy;
    tint = vertexColour * _BaseColor * _DiffuseColor;
    vec2 at = uv * _UVSpeed.zw * _MainTex_ST.xy + _MainTex_ST.zw + _UVSpeed.xy * camera.time;
    place = toWorld(vertexPosition + vertexNormal * (_VTF_Intencity * textureLod(_MainTex, at, 0).r));
    gl_Position = toClip(place);
}
#fragment
void main() {
    float bright = texture(_MainTex, uv * _UVSpeed.zw * _MainTex_ST.xy + _MainTex_ST.zw + _UVSpeed.xy * camera.time).r * texture(_MaskTex, uv * _MaskTex_ST.xy + _MaskTex_ST.zw).r;
    if (_SectorAngle < 360) {
        vec2 from = uv - 0.5;
        if (length(from) < _SectorInnerRadius || abs(degrees(atan(from.x, from.y))) > _SectorAngle / 2) discard;
    }
    float left = bright - max(_DissolveStrength, _DissolveTex_ST.w) * 1.05;
    if (left < 0) discard;
    float facing = abs(dot(normalize(cross(dFdx(place), dFdy(place))), normalize(camera.position - place)));      // where it turns away, it fades
    float rim = _DissolveStrength + _DissolveTex_ST.w > 0 ? smoothstep(0.12, 0, left) : 0;
    pixel = limited(vec4(mix(tint.rgb, _DissolveColor.rgb * 1.5, rim), tint.a * max(bright, rim) * smoothstep(0, 0.7, uv.y) * smoothstep(1, 0.6, uv.y) * smoothstep(0.1, 0.9, facing)), place);
}
