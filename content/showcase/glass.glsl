#shader Showcase/Glass
#queue 3000
#cull off
#depth less-equal off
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
void main() {
    vec3 from = normalize(camera.position - place);
    float edge = pow(1 - abs(dot(from, normalize(normal))), 2);
    pixel = vec4(_Color.rgb * 1.15 + edge * 0.5, mix(_Color.a, 1, edge * 0.6));
}
