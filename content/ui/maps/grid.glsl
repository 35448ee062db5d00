// Covers a map with a grid of colours, which melt into each other where cells meet. A controller writes one point of the mask for each cell.
#shader UI/MapGrid
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2D _MainTex = white;
uniform sampler2D _MaskTex = white;
uniform float _GridCols = 1;
uniform float _GridRows = 1;
varying vec4 tint;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    uv = vertexUv0.xy;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
vec4 cell(vec2 at, vec2 grid) {
    vec4 colour = texture(_MaskTex, (clamp(at, vec2(0), grid - 1) + 0.5) / grid);
    return vec4(colour.rgb * colour.a, colour.a);       // what is clear has no colour to give
}
void main() {
    vec2 grid = vec2(_GridCols, _GridRows), at = uv * grid, middle = floor(at), off = at - middle - 0.5;
    vec2 share[3] = vec2[](0.5 * (0.5 - off) * (0.5 - off), 0.75 - off * off, 0.5 * (0.5 + off) * (0.5 + off));          // round, without a trace of the cells
    vec4 colour = vec4(0);
    for (int x = 0; x < 3; x++) for (int y = 0; y < 3; y++) colour += cell(middle + vec2(x - 1, y - 1), grid) * share[x].x * share[y].y;
    pixel = texture(_MainTex, uv) * tint * vec4(colour.rgb / max(colour.a, 0.001), colour.a);
}
