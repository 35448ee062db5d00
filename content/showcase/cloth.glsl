// A woven cloth whose folds wander: all that the motions of materials can change, a colour, four numbers and the place of a pattern.
#shader Showcase/Cloth
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform colour _Thread = vec4(1);
uniform vec4 _Fold = vec4(0.03, 7, 0, 0);               // how deep, how many
uniform vec4 _Weave_ST = vec4(4, 4, 0, 0);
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
void main() {
    float fold = sin(uv.x * _Fold.y + _Weave_ST.z * 6.283);
    vec2 at = (uv + vec2(0, fold * _Fold.x)) * _Weave_ST.xy + _Weave_ST.zw;
    float square = step(0.5, fract(at.x)) == step(0.5, fract(at.y)) ? 1 : 0.72;
    pixel = vec4(_Thread.rgb * square * (0.86 + 0.14 * fold), 1) * tint;
}
