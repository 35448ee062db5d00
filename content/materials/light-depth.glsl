// How far things are from a light that looks at them.
#shader Bay/LightDepth
uniform sampler2D _MainTex = white;
uniform float _CutOff = 0;                              // pictures have holes where less than this is painted
varying vec2 uv;
#pass Forward
#vertex
void main() { uv = vertexUv0.xy; gl_Position = toClip(toWorld(vertexPosition)); }
#fragment
void main() {
    if (_CutOff > 0 && texture(_MainTex, uv).a < _CutOff) discard;
    pixel = vec4(1 - gl_FragCoord.z, 0, 0, 1);          // 0 is near
}
