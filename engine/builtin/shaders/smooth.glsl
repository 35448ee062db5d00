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
// Green tells how bright a pixel is, nearly; this is how bright the four are round a corner.
float corner(vec2 at) { return sqrt(dot(textureGather(_MainTex, at, 1), vec4(0.25))); }

// Looks which way an edge runs, and blends along it. Most pixels have none: for them the loop ends after the pixel itself.
void main() {
    vec2 one = 1 / vec2(textureSize(_MainTex, 0)), side = one * 0.5;
    float a = corner(uv - side), b = corner(uv + vec2(side.x, -side.y)), c = corner(uv + vec2(-side.x, side.y)), d = corner(uv + side);
    float here = sqrt(texelFetch(_MainTex, ivec2(gl_FragCoord.xy), 0).g);
    float least = min(here, min(min(a, b), min(c, d))), most = max(here, max(max(a, b), max(c, d)));
    vec2 along = vec2((c + d) - (a + b), (a + c) - (b + d));
    along = clamp(along / (min(abs(along.x), abs(along.y)) + max((a + b + c + d) * 0.03, 0.008)), -8, 8) * one;
    vec3 own = vec3(0), near = vec3(0), wide = vec3(0);
    int count = most - least < max(0.03, most * 0.08) ? 1 : 5;
    for (int i = 0; i < count; i++) {
        float way = i == 0 ? 0 : (i & 1) == 0 ? 1 : -1;
        vec3 seen = textureLod(_MainTex, uv + along * way * (i < 3 ? 1.0 / 6 : 0.5), 0).rgb;
        if (i == 0) own = seen; else if (i < 3) near += seen * 0.5; else wide += seen * 0.25;
    }
    wide += near * 0.5;
    float w = sqrt(wide.g);
    pixel = vec4(count == 1 ? own : w < least || w > most ? near : wide, 1);
}
