// For the glow along the inner edges of a figure. The first pass draws what is seen of its shape and which way it faces, the second one blurs.
#shader Bay/Inner Glow
#include bones.glsl
uniform sampler2D _MainTex = white;
uniform sampler2D _CameraDepthTexture = black;
uniform int _Width = 1;                                 // how often the picture was halved
uniform float _Scale = 1;                               // how far it blurs, in its pixels
varying vec3 normal;
#pass Shape
#vertex
void main() {
    bend();
    normal = mat3(camera.toView) * toWorldDirection(vertexNormal);
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    if (textureLod(_CameraDepthTexture, gl_FragCoord.xy / camera.size, 0).r > gl_FragCoord.z * 1.002) discard;
    pixel = vec4(1, normalize(normal).xy * 0.5 + 0.5, 1);
}
#pass Blur
#depth always off
#cull off
#vertex
void main() { normal = vertexPosition; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 step = _Scale * (1 + 0.5 * _Width) / vec2(textureSize(_MainTex, 0));
    vec4 sum = vec4(0);
    for (int y = -1; y <= 1; y++) for (int x = -1; x <= 1; x++) sum += textureLod(_MainTex, normal.xy + vec2(x, y) * step, 0);
    pixel = sum / 9;
}
