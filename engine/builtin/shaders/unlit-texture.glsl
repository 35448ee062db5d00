#shader Unlit/Texture
uniform sampler2D _MainTex = white;
uniform vec4 _MainTex_ST;
instance colour _Color = vec4(1);
varying vec2 uv;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() { pixel = texture(_MainTex, uv) * _Color; }
#pass Shadow
