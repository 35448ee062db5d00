// Where nobody can go on: a curtain of light that stands on the ground, and fades upwards and close to the eye, or it would cut whoever stands in it.
#shader Bay/AirWall
#queue 3105
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1, 0.72, 0.4, 0.5);
varying vec3 place;
varying float high;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    high = vertexUv0.y * 10;                            // metres
    gl_Position = toClip(place);
}
#fragment
void main() {
    float along = place.x + place.z, rise = high - camera.time * 0.5;
    float waves = 0.5 + 0.5 * sin(along * 2.2 + sin(rise * 1.7) * 1.2) * sin(along * 0.9 - camera.time * 0.8);
    float rims = smoothstep(0.94, 1, abs(fract(rise * 0.8) * 2 - 1)) * 0.4;
    pixel = vec4(mix(_Color.rgb, vec3(1, 0.95, 0.85), rims), _Color.a * exp(-high * 1.1) * (0.45 + 0.55 * waves + rims) * smoothstep(1.5, 8, distance(camera.position, place)));
}
