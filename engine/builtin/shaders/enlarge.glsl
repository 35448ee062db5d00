// Fills a target that is larger than the picture: edges stay crisp, without a rim round them.
#shader Enlarge
#cull off
#depth always off
uniform sampler2D _MainTex = white;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexPosition.xy;
    gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1);
}
#fragment
void main() {
    vec2 one = 0.8 / vec2(textureSize(_MainTex, 0));
    vec3 own = textureLod(_MainTex, uv, 0).rgb, a = textureLod(_MainTex, uv + vec2(one.x, 0), 0).rgb, b = textureLod(_MainTex, uv - vec2(one.x, 0), 0).rgb,
        c = textureLod(_MainTex, uv + vec2(0, one.y), 0).rgb, d = textureLod(_MainTex, uv - vec2(0, one.y), 0).rgb;
    vec3 sharp = own + (own * 4 - a - b - c - d) * 0.35;
    pixel = vec4(clamp(sharp, min(own, min(min(a, b), min(c, d))), max(own, max(max(a, b), max(c, d)))), 1);
}
// The same in one look for machines without a graphics card, nearer to the middle of a pixel than this place is: what lies between two is narrower so.
#pass Quick
#fragment
void main() {
    vec2 size = vec2(textureSize(_MainTex, 0)), at = uv * size - 0.5, corner = floor(at), way = clamp((at - corner - 0.5) * 1.8 + 0.5, 0, 1);
    pixel = vec4(textureLod(_MainTex, (corner + way + 0.5) / size, 0).rgb, 1);
}
