// A piece of a map, in the colour that it has at the moment.
#shader Showcase/MapTile
uniform colour _BaseColor = vec4(0.62, 0.7, 0.35, 1);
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
    pixel = vec4(fogged(_BaseColor.rgb * lightAt(place, normal), place), 1);
}
#pass Shadow
