// The circle of signs on whatever is below its box, steps and slopes too. Without the picture of depths it lies level.
#shader Bay/Signs on the ground
#queue 2950
#cull front
#depth always off
#blend source-alpha one
#keyword _USE_DECAL
uniform sampler2D _CameraDepthTexture = black;
uniform mat4 _Proxy_Matrix_I_M;                         // from the world into the box, which is 2 wide
uniform vec4 _IndicatorScale = vec4(1);                 // how large the box is
uniform colour _Color = vec4(0.36, 0.86, 0.82, 1);
varying vec3 far;
#pass Forward
#vertex
void main() {
    far = toWorld(vertexPosition);
    gl_Position = toClip(far);
}
#fragment
#include signs.glsl

void main() {
    vec3 eye = (_Proxy_Matrix_I_M * vec4(camera.position, 1)).xyz, own = (_Proxy_Matrix_I_M * vec4(far, 1)).xyz;
#ifdef _USE_DECAL
    vec2 at = gl_FragCoord.xy / camera.size;
    own = (_Proxy_Matrix_I_M * vec4(placeOf(at, textureLod(_CameraDepthTexture, at, 0).r), 1)).xyz;
#else
    own = mix(eye, own, eye.y / (eye.y - own.y));
#endif
    if (abs(own.y) > 1.5 || dot(own.xz, own.xz) > 1) discard;
    // A high box reaches far down, and gets fainter there.
    pixel = vec4(_Color.rgb, signsAt(own.xz) * smoothstep(1.5, 0.5, abs(own.y) * min(_IndicatorScale.y, 1)));
}
