// The looking glass on the quay. Whoever stands before it is seen by an eye of its own; behind them lie the quay, the sea and the sky, softly, as they are from there.
#shader Town/Glass
#include "give-way.glsl"
uniform sampler2D _Seen = black;
const float quay = 1.27, sees = 9;                      // how high that lies; metres from which one is seen in the glass, as in "scripts/bay/mirror.lua"
varying vec3 normal;
varying vec3 place;
#pass Forward
#vertex
void main() {
    normal = toWorldDirection(vertexNormal);
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    giveWay(place.y);
    vec3 way = reflect(normalize(place - camera.position), normalize(normal)), up = vec3(0, 1, 0);
    vec3 air = light.fogColour.rgb, seen = mix(air, light.sky.rgb * light.sky.rgb, smoothstep(0, 0.6, way.y));        // the sky is deeper than its light
    if (way.y < 0) {
        vec3 met = place + way * ((place.y - quay) / max(-way.y, 0.001));
        vec3 sea = mix(light.sky.rgb * vec3(0.2, 0.9, 0.5), air, 0.04 + 0.96 * pow(1 + way.y, 6));
        vec2 slab = abs(fract(vec2(met.x + floor(met.z / 1.3) * 0.7, met.z) / vec2(2.1, 1.3)) - 0.5) * vec2(2.1, 1.3);
        vec3 stone = vec3(0.52, 0.43, 0.31) * mix(1, 0.7, max(smoothstep(0.99, 1.03, slab.x), smoothstep(0.59, 0.63, slab.y))), wood = vec3(0.36, 0.2, 0.12);
        bool isPier = abs(met.x - 2) < 1.1 && met.z > -22;
        float ashore = smoothstep(-0.2, 0.2, met.z);
        vec3 lit = litAt(isPier ? mix(wood, stone, ashore) : stone, met, up, 0);             // once: drivers put every call in anew
        seen = isPier ? lit : mix(sea, lit, ashore);
    }
    for (int i = 0; i < int(light.lampCount.x); i++) {  // lanterns, as far as one looks past them
        vec3 lamp = light.lamps[i * 2].xyz - place, glow = light.lamps[i * 2 + 1].rgb;
        float along = dot(lamp, way), beside = length(lamp - way * along);
        if (along > 0) seen += glow / max(glow.r, 0.01) * (smoothstep(0.36, 0.3, beside) + 0.25 * smoothstep(1.2, 0.2, beside));
    }
    float near = textureSize(_Seen, 0).x > 8 ? smoothstep(sees, sees - 2, distance(place, camera.position)) : 0;
    if (near > 0) {
        vec2 at = gl_FragCoord.xy / camera.size, wide = 0.7 / vec2(textureSize(_Seen, 0));
        vec4 soft = vec4(0);                            // where nothing was drawn it is clear
        for (int i = 0; i < 4; i++) soft += textureLod(_Seen, at + wide * vec2((i & 1) * 2 - 1, (i & 2) - 1), 0) / 4;
        seen = mix(seen, seen * (1 - soft.a) + soft.rgb, near);
    }
    pixel = vec4(fogged(seen * vec3(0.8, 0.86, 0.88), place), 1);
}
#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
