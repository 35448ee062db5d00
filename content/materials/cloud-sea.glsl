// Clouds that lie level below mountains, with holes through which one sees down.
#shader Bay/Sea of clouds
#queue 2950
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2D _CameraDepthTexture = black;
uniform colour _Color = vec4(1, 0.95, 0.92, 1);
uniform int _isHole = 0;
uniform int _HoleCount = 0;
uniform float _HoleAlpha[8];                            // how clear each is
uniform vec4 _HolePositionIntensity[8];                 // where, and how wide
varying vec3 place;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec2 at = place.xz + camera.time * vec2(1.6, 0.5);
    float thick = 0.6 * patchesAt(at * 0.021) + 0.3 * patchesAt(at.yx * 0.057) + 0.1 * patchesAt(at * 0.19);
    float there = smoothstep(0.12, 0.42, thick), clear = 0;
    if (_isHole > 0) for (int i = 0; i < _HoleCount; i++) {
        float away = distance(place.xz, _HolePositionIntensity[i].xz) / max(_HolePositionIntensity[i].w, 0.01) + (thick - 0.5) * 0.5;
        clear = max(clear, _HoleAlpha[i] * smoothstep(1.15, 0.8, away));
    }
    // Slopes rise out of them softly.
    vec3 below = placeOf(gl_FragCoord.xy / camera.size, textureLod(_CameraDepthTexture, gl_FragCoord.xy / camera.size, 0).r);
    float deep = smoothstep(0, 14, distance(below, camera.position) - distance(place, camera.position)), near = smoothstep(2, 20, distance(place, camera.position));
    float lit = clamp(0.55 + (thick - 0.5) * 0.9, 0, 1);
    vec3 colour = _Color.rgb * (ambientAt(vec3(0, 1, 0)) + light.sunColour.rgb * (0.25 + 0.45 * lit));
    pixel = vec4(fogged(colour, place), there * (1 - clear) * deep * near);
}
