#shader Coast/Grass
#keyword _CUSTOM_GRASS_ON LIGHTMAP_ON
#cull off
// Grass that sways in the wind, bends away from whoever walks there, and thins out with the distance.

#include materials/wind.glsl

varying vec3 place;
varying vec3 normal;
varying vec3 tint;

#pass Forward
#vertex
uniform sampler2D _GrassDataTexture = black;            // two by two pixels for each: its matrix, its colour, the ground's slope
uniform int _GrassVisibleOffset;
uniform vec4 _GrassWalker;                              // where somebody walks; last: 1 if so
uniform float _GrassReach = 1;                          // less on computers without a graphics card
uniform vec4 _TerrainXY = vec4(0, 0, 1, 1);
uniform vec4 _LmST = vec4(1, 1, 0, 0);
uniform GrassVisibilityBuffer { ivec4 grassInView[1024]; };

uniform float _GrassFar = 50;                           // metres; none beyond is looked at
const float near = 16, fades = 7;

void main() {
    int entry = _GrassVisibleOffset + instanceNumber, slot = grassInView[entry / 4][entry % 4], across = textureSize(_GrassDataTexture, 0).x / 2;
    ivec2 at = ivec2(slot % across, slot / across) * 2;
    vec4 x = texelFetch(_GrassDataTexture, at, 0), y = texelFetch(_GrassDataTexture, at + ivec2(1, 0), 0), z = texelFetch(_GrassDataTexture, at + ivec2(0, 1), 0);
    uvec4 rest = floatBitsToUint(texelFetch(_GrassDataTexture, at + ivec2(1, 1), 0));
    vec3 root = vec3(x.w, y.w, z.w);

    // Each has its own distance from which on it is gone, and shrinks before that. Towards the lens it is lower: large blades would hide who is looked at.
    float chance = fract(dot(root.xz, vec2(7.31, 3.17))), away = distance(root, camera.position);
    float size = clamp(min((mix(near, _GrassFar, sqrt(chance)) * _GrassReach - away) / fades, (away - 1) / 3.5), 0, 1);
    if (size <= 0) {
        gl_Position = vec4(0, 0, 0, 1);
        return;
    }
    // Little grows on bare earth, and what does is green all the same.
    vec3 ground = toLinear(vec3(unpackHalf2x16(rest.x), unpackHalf2x16(rest.y).x));
    float bare = 1 - smoothstep(-0.03, 0.05, ground.g - ground.r);
    size *= 1 - 0.7 * bare;
    normal = vec3(unpackHalf2x16(rest.z), unpackHalf2x16(rest.w).x);
    float snow = light._SnowTransition.x > 0 ? snowOn(root, normal, 1) : 0;     // only the tips look out of it
    size *= 1 - 0.6 * snow;
    vec4 point = vec4(vertexPosition * size, 1);
    place = vec3(dot(x, point), dot(y, point), dot(z, point));
    float tall = max(place.y - root.y, 0);

    vec2 wind = windAhead();
    float time = camera.time * windSpeed(), gust = 0.5 + 0.5 * sin(dot(root.xz, wind) * 0.13 - time * 1.1);
    float sway = min((gust * gust * 0.55 + 0.13 * sin(time * 2.6 + dot(root.xz, vec2(1.7, 2.3)))) * windForce(), 1.4);
    place += vec3(wind.x, -0.4 * abs(sway), wind.y) * sway * tall;

    vec2 aside = place.xz - _GrassWalker.xz;
    float pressed = _GrassWalker.w * clamp(1.25 - length(aside) / 0.8, 0, 1) * step(abs(root.y - _GrassWalker.y), 1);
    place += vec3(aside.x, 0, aside.y) / max(length(aside), 0.05) * pressed * tall * 0.9;
    place.y -= pressed * tall * 0.65;

    ground = mix(ground, dot(ground, vec3(0.3, 0.6, 0.1)) * vec3(1.5, 1.9, 0.6), bare);
    tint = mix(vertexColour.rgb, ground * vertexColour.rgb * (1.25 + tall * 0.5), vertexColour.a);        // at its foot as light as the ground is drawn
    tint *= 1 + pressed * min(tall * 3, 1) * 0.8;       // what lies down turns its shining side up
#ifdef LIGHTMAP
    engine_LightmapUv = (root.xz - _TerrainXY.xy) / _TerrainXY.zw * _LmST.xy + _LmST.zw;
#endif
    gl_Position = toClip(place);
}
#fragment
#include "sun-depth.glsl"
void main() {
    keptOff = keptOffAt(place, normalize(normal));
    pixel = vec4(fogged(tint * lightAt(place, normal), place), 1);
}
