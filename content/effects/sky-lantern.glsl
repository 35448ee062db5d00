// A paper lantern that rises into the night, as a picture: its flame sits low, shines through the paper, and leaves a soft light round it.
#shader Bay/Sky lantern
#queue 3000
#cull off
#depth less-equal off
#blend one 1-source-alpha
uniform colour _Color = vec4(1);
varying vec2 uv;
varying vec4 tint;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    tint = vertexColour * _Color;
    vec3 place = toWorld(vertexPosition);
    tint.a *= smoothstep(1.5, 5, distance(place, camera.position));           // nearer ones would fill the picture
    gl_Position = toClip(place);
}
#fragment
void main() {
    // Open and narrow below, round above.
    float up = (uv.y + 0.46) / 0.94, wide = mix(0.25, 0.37, smoothstep(0, 0.6, up)) * sqrt(max(0, 1 - pow(max(up - 0.55, 0) / 0.45, 2.6)));
    float soft = max(fwidth(uv.x), 0.02), paper = smoothstep(-soft, soft, wide - abs(uv.x)) * smoothstep(0, soft, min(up, 1 - up));
    float heart = exp(-dot(uv - vec2(0, -0.28), (uv - vec2(0, -0.28)) * vec2(11, 5)));
    float across = uv.x / max(wide, 0.01), rib = smoothstep(0.12, 0.03, abs(abs(across) - 0.45)) + smoothstep(0.16, 0.04, 1 - abs(across));
    vec3 lit = mix(tint.rgb * vec3(0.8, 0.42, 0.2), vec3(1.5, 1.1, 0.62), heart) * (1 - 0.3 * min(rib, 1) * (1 - heart));
    float halo = pow(clamp(1 - length(uv - vec2(0, -0.08)), 0, 1), 2.6) * 0.34;
    pixel = vec4(mix(tint.rgb * vec3(1, 0.6, 0.3) * halo, lit, paper), paper) * tint.a;        // the paper hides what is behind it, its light adds to that
}
