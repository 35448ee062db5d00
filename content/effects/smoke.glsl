// Soft round puffs that cover what is behind them.
#shader Bay/Smoke
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1);
uniform colour _BaseColor = vec4(1);                // what scripts make of an effect
uniform float _OffScreen = 0;                        // 1: drawn into a smaller picture instead
uniform float _OSPIntensity = 1;
uniform float _Hollow = 0;                           // 1: a ring
#include limits.glsl

varying vec2 uv;
varying vec3 place;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    tint = vertexColour * _Color * _BaseColor;
    place = toWorld(vertexPosition);
    tint.a *= fallenTo(place);
    gl_Position = _OffScreen > 0 ? vec4(0, 0, 2, 1) : toClip(place);
}
#fragment
void main() {
    float away = dot(uv, uv), soft = clamp(1 - away, 0, 1);
    if (_Hollow > 0) soft *= 2 * smoothstep(0.3, 0.8, away);
    pixel = limited(vec4(fogged(tint.rgb, place), tint.a * soft * soft), place);
}
#pass OffScreenForward
#blend one 1-source-alpha
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    tint = vertexColour * _Color * _BaseColor;
    place = toWorld(vertexPosition);
    tint.a *= fallenTo(place);
    gl_Position = toClip(place);
}
#fragment
void main() {
    float away = dot(uv, uv), soft = clamp(1 - away, 0, 1);
    if (_Hollow > 0) soft *= 2 * smoothstep(0.3, 0.8, away);
    vec4 seen = limited(vec4(fogged(tint.rgb, place), tint.a * soft * soft), place);
    pixel = vec4(seen.rgb * seen.a * _OSPIntensity, seen.a);
}
