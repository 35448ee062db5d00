// A picture that is seen as far up as the tide has come.
#shader Showcase/Tide
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2D _MainTex = white;
uniform vec4 _Mask_Offset2 = vec4(0);                   // the second one: how high, from 0 to 1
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
    float shore = _Mask_Offset2.y * 1.1 + 0.03 * sin(uv.x * 12) - 0.05;
    pixel = texture(_MainTex, uv) * tint;
    pixel.a *= smoothstep(0, 0.02, shore - uv.y);
}
