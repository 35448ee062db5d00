// Oiled boards, in which the world is mirrored. They are worn a little, so that the mirror isn't even.
#shader Bay/Polished
uniform colour _Color = vec4(0.56, 0.34, 0.2, 1);
varying vec3 place;
varying vec3 normal;
varying vec2 board;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    normal = toWorldDirection(vertexNormal);
    board = vertexPosition.xz;
    gl_Position = toClip(place);
}
#fragment
void main() {
    float row = floor(board.y / 0.22), covers = fwidth(board.y / 0.22);         // by a pixel: seams that are finer would break up into dots
    float seam = (1 - smoothstep(0, 0.035 + covers, 0.5 - abs(fract(board.y / 0.22) - 0.5))) * 0.035 / (0.035 + covers);
    float grain = fract(sin(row * 12.9) * 437.5), worn = patchesAt(board * 1.7);
    vec3 lit = litAt(_Color.rgb * (0.86 + 0.24 * grain) * (1 - 0.45 * seam), place, normal, 0);
    vec3 ray = normalize(camera.position - place);
    float mirror = (0.1 + 0.62 * pow(1 - max(ray.y, 0), 2)) * (0.75 + 0.25 * worn) * (1 - 0.6 * seam);
    vec3 seen = worldMirroredAt(place, vec2(grain - 0.5, 0) * 0.006, lit);
    pixel = vec4(mix(lit, fogged(seen, place), mirror), 1);
}
