// Soft round light that adds to what is behind it. _Core: how hard the middle is.
#shader Bay/Glow
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha one
uniform colour _Color = vec4(1);
uniform colour _BaseColor = vec4(1);                // what scripts make of an effect
uniform float _Core = 1.6;
uniform float _Band = 0;
uniform float _Ring = 0;                            // how broad its line is
uniform float _Star = 0;                            // 1: with four points
uniform float _Near = 0;                            // metres from the eye where it is all there; nearer ones would fill the picture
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
    if (_Near > 0) tint.a *= smoothstep(0.3, 1, distance(place, camera.position) / _Near);
    tint.a *= fallenTo(place);
    gl_Position = toClip(place);
}
#fragment
void main() {
    float away = _Band > 0 ? abs(uv.y) : _Star > 0 ? sqrt(abs(uv.x)) + sqrt(abs(uv.y)) : length(uv);
    if (_Ring > 0) away = abs(away - 1 + _Ring) / _Ring;
    float soft = clamp(1 - away, 0, 1);
    if (_Ring > 0) soft *= smoothstep(0, 0.5, uv.y);    // an arc: further down the ground would cut it off
    pixel = limited(vec4(tint.rgb, tint.a * pow(soft, _Core)), place);
}
