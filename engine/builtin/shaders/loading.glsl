// Stands in while the real look of a thing is on its way: grey, slowly breathing.
#shader Loading
uniform colour _Color = vec4(0.6, 0.6, 0.6, 1);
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
void main() { pixel = vec4(fogged(_Color.rgb * lightAt(place, normal) * (0.85 + 0.15 * sin(camera.time * 3)), place), 1); }
#pass Shadow
