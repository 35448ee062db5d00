// The air round a lantern, which glows in the dark and always faces the eye. Its mesh is a tiny square where the flame is.
// Or a lantern across the bay, of which nothing else is seen: never smaller than a point of light.
#shader Bay/Halo
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha one
#include "give-way.glsl"
uniform colour _Color = vec4(1);
uniform float _Size = 1.1;                              // metres from the middle to the edge
uniform float _Least = 0;                               // so much of its distance from the eye, if that is more
uniform float _Afar = 0;                                // metres from the eye where it begins, and is all there at twice as many
uniform float _Bright = 1;
varying vec2 uv;
varying float shows;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    vec3 middle = toWorld(vertexPosition), ray = normalize(camera.position - middle), side = normalize(cross(vec3(0, 1, 0), ray));
    float day = dot(light.sky.rgb + light.equator.rgb, vec3(0.5)) / 3 + dot(light.sunColour.rgb, vec3(0.2));
    shows = 1 - smoothstep(0.1, 0.6, day);
    float away = distance(camera.position, middle), size = max(_Size, away * _Least);
    if (_Afar > 0) shows *= clamp(away / _Afar - 1, 0, 1);
    float before = min(size, away / 2);                 // a ball of air, which no ceiling over it cuts off
    gl_Position = toClip(middle + ray * before + (side * uv.x + cross(ray, side) * uv.y) * size * (1 - before / away));
}
#fragment
void main() {
    giveWay(1000000);
    pixel = vec4(_Color.rgb, min(shows * _Bright * pow(clamp(1 - length(uv), 0, 1), 2.4), 1));
}
