// A ring that lies on whatever is below its box, steps and slopes too. On the sea it lies on the water.
#shader Bay/Aim
#queue 3100
#cull front
#depth always off
#blend source-alpha 1-source-alpha
uniform sampler2D _CameraDepthTexture = white;
instance colour _Color = vec4(1, 0.7, 0.35, 1);
instance vec4 _FanRing = vec4(1, 0, 360, 0);        // outer and inner radius against each other, and the opening
varying vec3 centre;
varying vec3 right;
varying vec3 up;
varying vec3 ahead;
#pass Forward
#vertex
void main() {
    centre = toWorld(vec3(0));
    right = toWorld(vec3(1, 0, 0)) - centre;
    up = toWorld(vec3(0, 1, 0)) - centre;
    ahead = toWorld(vec3(0, 0, 1)) - centre;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    vec2 at = gl_FragCoord.xy / camera.size;
    vec3 place = placeOf(at, textureLod(_CameraDepthTexture, at, 0).r);
    if (place.y < 0 && camera.position.y > 0) place = mix(camera.position, place, camera.position.y / (camera.position.y - place.y));
    place -= centre;
    vec3 own = vec3(dot(place, right) / dot(right, right), dot(place, up) / dot(up, up), dot(place, ahead) / dot(ahead, ahead));
    float away = length(own.xz), soft = 0.04;
    if (away > 1 || abs(own.y) > 1.5) discard;
    float angle = degrees(acos(clamp(own.z / max(away, 0.001), -1, 1)));
    float open = _FanRing.z >= 360 ? 1 : smoothstep(0, 3, _FanRing.z / 2 - angle);
    float inner = _FanRing.y / _FanRing.x;
    float edge = smoothstep(1, 1 - soft, away) * smoothstep(1 - 4 * soft, 1 - 3 * soft, away) + smoothstep(inner + 0.22, inner + 0.2, away) * smoothstep(inner + 0.1, inner + 0.12, away) * 0.6;
    float fill = 0.22 + 0.1 * sin(away * 9 - camera.time * 4);
    pixel = vec4(_Color.rgb, step(inner, away) * open * clamp(edge + fill * smoothstep(1, 0.9, away), 0, 1));
}
