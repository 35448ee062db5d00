// Birds out of picture sheets, all at once: each flies a ring of its own over the place where it was put.
#shader Bay/Gulls
#cull off
uniform sampler2DArray _AtlasArray = white;             // the pictures beside each other
uniform sampler2DArray _DataArray = white;              // for each movement and step: which picture, of how many
uniform sampler2D _DataParentAnchor = white;            // the same for the neck: where it is on the body
uniform vec4 _DataVector;                               // 1: these are the heads
uniform vec4 _DataVectorArray1[512];                    // -, steps a second, movement, where they look
uniform vec4 _DataVectorArray2[512];                    // first step, how many, -, -
uniform vec4 _DataVectorArray3[512];                    // three numbers of chance
uniform vec4 _DataVectorArray4[512];                    // how wide, and how tall; 0: as tall as wide
uniform vec4 _Colors[512];
varying vec2 uv;
varying vec3 place;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    int at = min(instanceNumber, 511);
    vec4 how = _DataVectorArray1[at], steps = _DataVectorArray2[at], chance = _DataVectorArray3[at];
    float way = how.w < 4 ? 1 : -1, size = length(toWorld(vec3(0, 1, 0)) - toWorld(vec3(0)));
    float turn = way * camera.time * (0.25 + 0.2 * chance.x) + chance.y * 6.2832, reach = 2 + 5 * chance.z;
    place = toWorld(vec3(0)) + vec3(cos(turn) * reach, chance.x * 5 + 0.4 * sin(camera.time * 0.7 + chance.y * 20), sin(turn) * reach);
    vec3 away = normalize(place - camera.position), right = normalize(vec3(away.z, 0, -away.x));
    float along = dot(vec3(-sin(turn), 0, cos(turn)) * way, right), mirror = along > 0 ? -1 : 1;
    ivec2 step = ivec2(steps.x + mod(floor(camera.time * how.y * (0.8 + 0.4 * chance.z) + chance.y * steps.y), max(steps.y, 1)), how.z);
    vec2 picture = floor(texelFetch(_DataArray, ivec3(step, 0), 0).rg * 255 + 0.5), corner = vertexPosition.xy;
    uv = vec2((picture.x + corner.x + 0.5) / picture.y, corner.y + 0.5);
    if (_DataVector.x > 0) corner = texelFetch(_DataParentAnchor, step, 0).xy - 0.5 + corner / 3;
    // Seen from ahead they are short.
    vec2 shape = _DataVectorArray4[at].xy;
    place += right * (corner.x * mirror * size * shape.x * (0.55 + 0.45 * abs(along))) + vec3(0, corner.y * size * (shape.y > 0 ? shape.y : shape.x), 0) - away * _DataVector.x * 0.02;
    tint = _Colors[at];
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec4 seen = texture(_AtlasArray, vec3(uv, 0));
    if (seen.a < 0.35) discard;                         // far away wings are thinner than a pixel
    pixel = vec4(fogged(seen.rgb * tint.rgb * (ambientAt(vec3(0, 0.3, 0)) + light.sunColour.rgb * 0.45), place), 1);
}
