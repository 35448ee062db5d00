// Fur: the skin, then shells over it, each a little further out and with fewer hairs. Vertices say by their opacity how long it is there.
#shader Bay/Fur
uniform colour _Color = vec4(1);
uniform float _Length = 0.09;                           // in metres
uniform float _Fineness = 55;                           // hairs a metre
uniform float _FUR_OFFSET = 0;                          // how far out this shell is: 0 is the skin, 1 the tips
#include wind.glsl

varying vec3 normal;
varying vec3 place;
varying vec3 own;                                       // the place on the animal itself, where the hairs stand
varying vec4 tint;

#ifdef engine_VERTEX
void stand() {
    place = toWorld(vertexPosition);
    normal = toWorldDirection(vertexNormal);
    tint = vertexColour * _Color;
    gl_Position = toClip(place);
}
#endif

// Where nobody draws the shells, as in a mirror, it is shorn.
#pass Forward
#vertex
void main() { stand(); }
#fragment
void main() { pixel = vec4(fogged(litAt(tint.rgb * 0.9, place, normal, 0), place), 1); }

// Nothing of the animal is worked out twice, and nothing behind it at all.
#pass PreDepth
#colour off
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() { pixel = vec4(0); }

#pass FurRendererOff
#vertex
void main() { stand(); }
#fragment
void main() { pixel = vec4(fogged(litAt(tint.rgb * 0.55, place, normal, 0), place), 1); }

#pass FurRendererOn
#cull off
#vertex
void main() {
    own = vertexPosition;
    normal = toWorldDirection(vertexNormal);
    tint = vertexColour * _Color;
    float far = _Length * tint.a * _FUR_OFFSET;
    // Tips hang, and the wind goes through them.
    float time = camera.time * windSpeed(), force = min(windForce(), 4);
    vec2 lean = windAhead() * max(force - 1, 0) * 0.2;      // only a strong one presses it down on one side
    vec3 wind = vec3(sin(time * 1.7 + own.x * 5), 0, cos(time * 1.3 + own.z * 4)) * (0.12 * force) + vec3(lean.x, 0, lean.y);
    place = toWorld(vertexPosition) + (normal + (vec3(0, -0.45, 0) + wind) * _FUR_OFFSET) * far;
    gl_Position = toClip(place);
}
#fragment
float hash(vec3 p) { return fract(sin(dot(p, vec3(12.9898, 78.233, 37.719))) * 43758.5453); }

float noise(vec3 p) {
    vec3 c = floor(p), f = fract(p);
    f = f * f * (3 - 2 * f);
    vec2 o = vec2(0, 1);
    return mix(mix(mix(hash(c), hash(c + o.yxx), f.x), mix(hash(c + o.xyx), hash(c + o.yyx), f.x), f.y),
        mix(mix(hash(c + o.xxy), hash(c + o.yxy), f.x), mix(hash(c + o.xyy), hash(c + o.yyy), f.x), f.y), f.z);
}

void main() {
    float hair = noise(own * _Fineness), lock = noise(own * _Fineness * 0.2);
    if (hair * 0.7 + lock * 0.45 < 0.2 + 0.62 * _FUR_OFFSET) discard;
    pixel = vec4(fogged(litAt(tint.rgb * (0.6 + 0.45 * _FUR_OFFSET + 0.15 * lock), place, normal, 0), place), 1);
}

#pass Shadow
#vertex
void main() { gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() { }
