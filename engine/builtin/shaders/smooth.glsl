#shader Smooth
#depth always off
#cull off
uniform sampler2D _MainTex = white;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexPosition.xy;
    gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1);
}
#fragment
float bright(vec3 c) { return sqrt(dot(c, vec3(0.3, 0.59, 0.11))); }

// Looks for the direction of an edge in the four corners, and blends along it.
void main() {
    vec2 one = 1 / vec2(textureSize(_MainTex, 0));
    vec3 here = textureLod(_MainTex, uv, 0).rgb;
    float m = bright(here);
    float a = bright(textureLod(_MainTex, uv + vec2(-0.5, -0.5) * one, 0).rgb), b = bright(textureLod(_MainTex, uv + vec2(0.5, -0.5) * one, 0).rgb);
    float c = bright(textureLod(_MainTex, uv + vec2(-0.5, 0.5) * one, 0).rgb), d = bright(textureLod(_MainTex, uv + vec2(0.5, 0.5) * one, 0).rgb);
    float low = min(m, min(min(a, b), min(c, d))), high = max(m, max(max(a, b), max(c, d)));
    pixel = vec4(here, 1);
    if (high - low < max(0.03, high * 0.08)) return;
    vec2 along = vec2((c + d) - (a + b), (a + c) - (b + d));
    along = vec2(-along.x, along.y);
    float least = min(abs(along.x), abs(along.y)) + max((a + b + c + d) * 0.03, 0.008);
    along = clamp(along / least, -8, 8) * one;
    vec3 near = 0.5 * (textureLod(_MainTex, uv - along / 6, 0).rgb + textureLod(_MainTex, uv + along / 6, 0).rgb);
    vec3 wide = near * 0.5 + 0.25 * (textureLod(_MainTex, uv - along / 2, 0).rgb + textureLod(_MainTex, uv + along / 2, 0).rgb);
    float w = bright(wide);
    pixel.rgb = w < low || w > high ? near : wide;
}
