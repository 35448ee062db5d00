// Depth for a smaller picture: pass 0 as a colour, pass 1 as depth.
#shader Bay/Smaller Depth
#depth always on
#cull off
uniform sampler2D _MainTex = white;
varying vec2 uv;
#pass Colour
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() { pixel = vec4(textureLod(_MainTex, uv, 0).r); }
#pass Depth
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    pixel = vec4(0);
    gl_FragDepth = textureLod(_MainTex, uv, 0).r;
}
