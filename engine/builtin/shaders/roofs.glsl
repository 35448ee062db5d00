// Out of a picture from above that says how far everything is, at a quarter of its size: how far roofs are, and how much they keep off. Each pixel
// looks round itself, so edges are soft and straight. What lies low counts the most, and there have to be more things than none: else every beam and
// rope would keep snow off a strip below it.
#shader Roofs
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
void main() {
    const float lowest = 100;                           // how strongly the low ones count: a third that is high is as none
    float middle = texture(_MainTex, uv).r, sum = 0, hidden = 0;
    for (int y = -5; y <= 5; y += 2) for (int x = -5; x <= 5; x += 2) {
        vec4 four = textureGather(_MainTex, uv + vec2(x, y) / vec2(textureSize(_MainTex, 0)));
        vec4 hides = vec4(lessThan(four, vec4(1))) * (float((6 - abs(x)) * (6 - abs(y))) / 1296);
        sum += dot(exp(min((four - middle) * lowest, 80)), hides);
        hidden += dot(hides, vec4(1));
    }
    pixel = vec4(hidden > 0 ? middle + log(max(sum / hidden, 1e-37)) / lowest : 1, hidden * 2.5 - 1.5, 0, 1);
}
