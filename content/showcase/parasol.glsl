// Cloth that keeps off the rain: it also appears in the picture of how high things stand, seen from above.
#shader Showcase/Parasol
uniform colour _Color = vec4(0.78, 0.34, 0.24, 1);
varying vec3 place;
varying vec3 normal;
varying vec3 own;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    normal = toWorldDirection(vertexNormal);
    own = vertexPosition;
    gl_Position = toClip(place);
}
#fragment
void main() {
    float stripe = step(0.5, fract(atan(own.z, own.x) * 1.2732));
    pixel = vec4(fogged(litAt(mix(_Color.rgb, vec3(0.9, 0.82, 0.7), stripe), place, normal, 0), place), 1);
}
#pass Shadow
// Metres over the lowest that the picture knows, 50 below the sea.
#pass PrebakerDepth
#cull off
#vertex
void main() {
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() { pixel = vec4((place.y + 50) / 100); }
