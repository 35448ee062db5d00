// Where the sun casts no live shadows, a picture of depths tells what it sees of the town. For the fragment part, before light is asked for:
// keptOff = keptOffAt(place, normal);
uniform float _OpenLDepth = 0;                          // metres from the near to the far end of what a light saw; 0: there is no such picture
uniform mat4 light_VP;
uniform sampler2D _LightDepthTex = white;

// The part of the sunlight that something keeps off a place: its edge is as soft as a pixel there.
float keptOffAt(vec3 place, vec3 n) {
    float facing = dot(n, light.sunDirection.xyz);
    if (_OpenLDepth <= 0 || light.sunDirection.w > 0 || facing <= 0) return 0;
    vec4 seen = light_VP * vec4(place, 1);
    vec3 at = seen.xyz / seen.w * 0.5 + 0.5;
    if (any(lessThan(at, vec3(0))) || any(greaterThan(at, vec3(1)))) return 0;
    vec2 size = vec2(textureSize(_LightDepthTex, 0)), pixel = at.xy * size - 0.5, part = fract(pixel);
    vec4 weight = vec4(1 - part.x, part.x, part.x, 1 - part.x) * vec4(part.yy, 1 - part.yy);
    float least = 0.25 + 0.12 * sqrt(1 - facing * facing) / max(facing, 0.05);         // metres: what lies aslant is uneven there, and hides nothing of itself
    vec4 hidden = vec4(lessThan(textureGather(_LightDepthTex, (floor(pixel) + 1) / size, 0), vec4(at.z - least / _OpenLDepth)));
    return dot(hidden, weight);
}
