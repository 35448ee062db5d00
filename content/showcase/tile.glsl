#shader Showcase/Tile
instance colour _Tint = vec4(1);
varying vec3 normal;
varying vec3 place;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    normal = toWorldDirection(vertexNormal);
    gl_Position = toClip(place);
}
#fragment
void main() {
    // A glaze: the sky lies in it where one looks along the wall.
    vec3 from = normalize(camera.position - place), n = normalize(normal);
    float edge = pow(1 - max(dot(from, n), 0), 3);
    pixel = vec4(fogged(_Tint.rgb * lightAt(place, n) + edge * 0.35, place), 1);
}
#pass Shadow
