// Rings that leave the middle one after another and fade on their way.
#shader Showcase/SoundRings
#queue 2900
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Color = vec4(1, 0.88, 0.54, 1);
uniform float _Age = 100;                               // seconds since the first one left
varying vec2 at;
#pass Forward
#vertex
void main() {
    at = vertexUv0.xy * 2 - 1;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    float far = length(at), ring = 0;
    for (int i = 0; i < 3; i++) {
        float off = abs(far - (_Age - 0.45 * i) * 0.4);
        ring = max(ring, smoothstep(0.016, 0.008, off));
    }
    pixel = vec4(_Color.rgb, _Color.a * ring * smoothstep(1, 0.3, far));
}
