// Over the finished ground: puddles and wet paving mirror what stands there.
#shader Bay/Wet ground
#depth always off
#cull off
#blend source-alpha 1-source-alpha
#include picture-mirror.glsl
varying vec2 uv;
#pass Forward
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    float depth = textureLod(_CameraDepthTexture, uv, 0).r;
    vec3 place = placeOf(uv, depth), ray = place - camera.position;
    vec3 n = normalize(cross(dFdy(place), dFdx(place)));
    if (dot(n, ray) > 0) n = -n;
    float away = length(ray), wet = light._isRain.x * light._RainMaskIntensity.x * (1 - light._SnowTransition.x), level = smoothstep(0.94, 0.99, n.y) * smoothstep(60, 30, away);
    if (depth <= 0 || wet * level <= 0 || abs(place.y) < 0.15) discard;                    // the sea has its own mirror
    if (_ReflectionPlane.y > 0 && abs(place.y + _ReflectionPlane.w) < 0.12) discard;      // a better mirror is there already
    ray /= away;
    wet *= fallsOn(place);
    vec2 rings = ringsAt(place.xz) * 0.3;
    vec3 skin = normalize(vec3(rings.x, 1, rings.y)), way = reflect(ray, skin);
    float mirror = min(wet * (0.1 + 1.1 * pow(1 - max(dot(skin, -ray), 0), 3)) * mix(0.3, 1, puddlesAt(place.xz, 0).x), 0.85) * level;
    if (mirror < 0.01 || way.y <= 0) discard;
    vec4 seen = mirroredInPicture(place + vec3(0, 0.02, 0), way);
    pixel = vec4(seen.rgb, seen.a * mirror);
}
