// People far away, as pictures that stand up and turn to the camera. A sheet has their steps beside each other, and above each other the
// sides from which they are seen: from the front to the back over the left. The others are mirrored.
#shader Bay/Crowd
#cull off
readonly buffer CharacterInstances { vec4 people[]; };
readonly buffer CharacterOrder { uint order[]; };       // of those in view
uniform sampler2DArray _AtlasArray = white;
uniform sampler2DArray _DataArray = black;  // where in each picture of a sheet somebody is: from the left, from below, to the right, to the top, in its pixels
uniform vec4 _DataVector;                   // which part of them it is
varying vec3 uv;
varying vec3 place;
varying vec3 right;
varying vec3 away;
varying float across;
varying vec3 lamps;
varying vec4 tint;
varying float open;                         // how much light comes down to them between all the others
#pass Forward
#vertex
const vec2 cell = vec2(36, 64);
const float foot = 3, metre = 29;           // in pixels of a sheet; finer ones have several in the place of each
void main() {
    int at = int(order[instanceNumber]) * 7;
    vec4 x = people[at], y = people[at + 1], z = people[at + 2], how = people[at + 3], steps = people[at + 4], size = people[at + 6];
    tint = people[at + 5];
    vec3 stands = vec3(x.w, y.w, z.w);
    away = vec3(stands.x - camera.position.x, 0, stands.z - camera.position.z);
    away *= inversesqrt(max(dot(away, away), 1e-6));
    right = vec3(away.z, 0, -away.x);
    // Where they look, as the picture has it: as they were told, or as they stand.
    vec3 ahead = vec3(x.z, 0, z.z);
    int side = how.w >= 0 ? int(how.w) : int(round(atan(-dot(ahead, right), -dot(ahead, away)) / 0.7853982) + 8) % 8;
    bool isMirrored = side > 4;
    float step = steps.x + floor(mod(camera.time * how.y + fract(dot(stands.xz, vec2(0.37, 0.73))) * steps.y, max(steps.y, 1)));
    if (isMirrored) side = 8 - side;
    vec4 frame = floor(texelFetch(_DataArray, ivec3(int(step), side, int(how.x)), 0) * 255 + 0.5);
    if (frame.z == 0) frame.zw = cell;
    vec2 corner = mix(frame.xy, frame.zw, vertexPosition.xy + 0.5) / cell, scale = max(size.xy, vec2(0)) * length(vec3(x.y, y.y, z.y)) / metre;
    vec2 sheet = textureSize(_AtlasArray, 0).xy;
    sheet *= cell.y * 5 / sheet.y;
    uv = vec3((vec2(step, side) + corner) * cell / sheet, how.x);
    across = corner.x * 2 - 1;
    if (isMirrored) across = -across;
    // Clothes lie over bodies, and heads over both.
    float over = _DataVector.x == 0 ? 0 : _DataVector.x == 5 ? 1 : 2;
    place = stands + right * (across * 0.5 * cell.x * scale.x) + vec3(0, (corner.y * cell.y - foot) * scale.y, 0) - away * over * 0.015;
    open = mix(1, 0.45 + 0.6 * corner.y, smoothstep(24.0, 60.0, distance(stands, camera.position)));          // close by each is seen by himself
    lamps = lampsAt(place, normalize(vec3(0, 0.25, 0) - away));           // the same for all that is seen of them, nearly
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec4 seen = texture(_AtlasArray, uv);
    if (seen.a < 0.4) discard;
    // They are round.
    knowsLamps = true;
    knownLamps = lamps;
    vec3 normal = normalize(right * across * 1.7 - away + vec3(0, 0.25, 0));
    pixel = vec4(fogged(seen.rgb * tint.rgb * untintedLightAt(place, normal) * light._PlayerLightColor.rgb * open, place), 1);
}
