// A puppet on its quad, over which a colour can run from the left.
#shader Showcase/Paper
#queue 3000
#cull off
#depth less-equal off
#blend one 1-source-alpha
#keyword ENABLE_DIRECTIONAL_TINT
uniform sampler2D _MainTex = white;
uniform colour _TintColor = vec4(1);
uniform float _TintProgress = 0;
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
    pixel = texture(_MainTex, uv) * vec4(tint.rgb, 1) * tint.a;
#ifdef ENABLE_DIRECTIONAL_TINT
    pixel.rgb = mix(pixel.rgb, _TintColor.rgb * pixel.a, clamp((_TintProgress * 1.3 - uv.x) * 4, 0, 0.8));
#endif
}
