// Seen only where something stands before it.
#shader Showcase/Hidden
#depth greater off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1);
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
void main() { pixel = vec4(_Color.rgb, _Color.a * (1 - 0.7 * abs(dot(normalize(normal), normalize(camera.position - place))))); }
