// Still water in a basin, in which the world is mirrored. Light ripples go over it.
#shader Showcase/Pool
uniform colour _Color = vec4(0.2, 0.3, 0.32, 1);
varying vec3 place;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec2 at = place.xz * 2.2, slope = vec2(sin(at.x * 1.3 + at.y * 0.7 + camera.time), cos(at.y * 1.9 - at.x * 0.4 + camera.time * 1.3)) + 0.6 * sin(at.yx * 3.7 + camera.time * 1.7);
    vec3 ray = normalize(camera.position - place);
    vec3 seen = worldMirroredAt(place, slope * 0.0012, mix(light.fogColour.rgb, light.sky.rgb, clamp(ray.y * 1.5, 0, 1)));
    pixel = vec4(mix(_Color.rgb * lightAt(place, vec3(0, 1, 0)), seen, 0.25 + 0.7 * pow(1 - max(ray.y, 0), 2)), 1);
}
