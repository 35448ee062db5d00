// A ring or a fan that lies on whatever is below its box, steps and slopes too. On the sea it lies on the water. With a time it is the disc that grows in a
// ring until something strikes there.
#shader Bay/Aim
#queue 3100
#cull front
#depth always off
#blend source-alpha 1-source-alpha
uniform sampler2D _CameraDepthTexture = white;
instance colour _Color = vec4(1, 0.7, 0.35, 1);
instance colour _ScalColor = vec4(0);                // of what fills it, and of its edge; without them it has one colour
instance colour _HighLightColor = vec4(0);
instance float _SectorInnerRadius = 0;               // against the width of all: 0.5 would be the edge
instance float _SectorAngle = 360;                   // the opening in degrees, by whichever of the two is smaller
instance float _UV_Angle = 360;
instance float _ScaleX = 1;                          // how large it is: the edge of a large one is as wide as that of a small one
instance float _ScaleY = 1;
instance float _ScalRange = -1;                      // the disc that grows, up to 0.5; below 0 there is none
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
    // Where the ground breaks off a small one goes on as it lies, else it would be torn there.
    float lowest = length(right) < 1 ? max(centre.y - 0.03, 0) : 0;
    if (place.y < lowest && camera.position.y > lowest) place = mix(camera.position, place, (camera.position.y - lowest) / (camera.position.y - place.y));
    place -= centre;
    // Steps carry it on; down a wall it would run in streaks.
    vec3 slope = cross(dFdx(place), dFdy(place));
    float lies = max(smoothstep(0.3, 0.6, abs(slope.y) / max(length(slope), 0.000001)), smoothstep(0.25, 0.12, abs(place.y)));
    vec3 own = vec3(dot(place, right) / dot(right, right), dot(place, up) / dot(up, up), dot(place, ahead) / dot(ahead, ahead));
    float away = length(own.xz), soft = 0.04 / clamp(min(_ScaleX, _ScaleY), 1, 8);
    if (away > 1 || abs(own.y) > 1.5) discard;
    lies *= smoothstep(0.3, 0.2, abs(place.y) - 0.8 * away * length(right));         // on slopes and steps, but on nobody who stands there
    vec3 filling = mix(_Color.rgb, _ScalColor.rgb, _ScalColor.a), rim = mix(_Color.rgb, _HighLightColor.rgb, _HighLightColor.a);
    if (_ScalRange >= 0) {
        float reach = _ScalRange * 2, front = smoothstep(reach - 4 * soft, reach, away);
        pixel = vec4(mix(filling, rim, front), lies * step(away, reach) * (0.25 + 0.4 * front));
        return;
    }
    float opening = min(_SectorAngle, _UV_Angle), angle = degrees(acos(clamp(own.z / max(away, 0.001), -1, 1))), inner = _SectorInnerRadius * 2;
    // Metres on the ground from the sides of a fan, so that they are as wide as the ring.
    float side = opening >= 360 ? 1 : away * sin(radians(clamp(opening / 2 - angle, 0, 90))), open = opening >= 360 ? 1 : smoothstep(0, soft / 2, side);
    float edge = smoothstep(1, 1 - soft, away) * smoothstep(1 - 4 * soft, 1 - 3 * soft, away) + smoothstep(inner + 0.22, inner + 0.2, away) * smoothstep(inner + 0.1, inner + 0.12, away) * 0.6;
    if (opening < 360) edge = max(edge, smoothstep(soft * 1.5, soft, side));
    float fill = 0.22 + 0.1 * sin(away * 9 - camera.time * 4);
    pixel = vec4(mix(filling, rim, clamp(edge, 0, 1)), lies * step(inner, away) * open * clamp(edge + fill * smoothstep(1, 0.9, away), 0, 1));
}
