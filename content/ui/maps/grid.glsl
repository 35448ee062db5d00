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
    vec2 grid = vec2(_GridCols, _GridRows), at = uv * grid - 0.5, first = floor(at), part = smoothstep(0.1, 0.9, at - first);
    vec4 colour = mix(mix(cell(first, grid), cell(first + vec2(1, 0), grid), part.x), mix(cell(first + vec2(0, 1), grid), cell(first + 1, grid), part.x), part.y);
    pixel = texture(_MainTex, uv) * tint * vec4(colour.rgb / max(colour.a, 0.001), colour.a);
}
