// Glass that shows what is behind it, larger and a little green.
#shader Showcase/Lens
#queue 3000
uniform sampler2D _CameraColourTexture = grey;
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
    vec3 n = normalize(normal), look = normalize(camera.position - place);
    float facing = clamp(dot(n, look), 0, 1);
    vec2 bend = (mat3(camera.toView) * n).xy * 0.12 * (1.2 - facing);
    vec3 behind = texture(_CameraColourTexture, gl_FragCoord.xy / camera.size - bend).rgb;
    vec3 shine = light.sunColour.rgb * pow(max(dot(reflect(-look, n), light.sunDirection.xyz), 0), 90);
    pixel = vec4(mix(behind * vec3(0.9, 1, 0.96), ambientAt(n), 0.5 * pow(1 - facing, 3)) + shine, 1);
}
