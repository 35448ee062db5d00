// Lays particles from a smaller picture over the large one. With DEPTH_RESOLVE edges of what stands before them stay sharp.
#shader Bay/Merge Particles
#depth always off
#cull off
#blend one 1-source-alpha
#keyword DEPTH_RESOLVE
uniform sampler2D _MainTex = black;
uniform sampler2D _CameraDepthTexture = white;
uniform sampler2D _CameraDepthLowRes = white;
uniform vec4 _LowResPixelSize;
uniform float _Threshold = 0;
uniform float _OSPIntensityRecover = 1;
varying vec2 uv;
#pass Merge
#vertex
void main() { uv = vertexPosition.xy; gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
#fragment
void main() {
    vec2 at = uv;
#ifdef DEPTH_RESOLVE
    float here = textureLod(_CameraDepthTexture, uv, 0).r, best = abs(textureLod(_CameraDepthLowRes, uv, 0).r - here);
    for (int i = 0; i < 4 && best > _Threshold; i++) {
        vec2 beside = uv + _LowResPixelSize.xy * (vec2(i & 1, i >> 1) * 2 - 1);
        float apart = abs(textureLod(_CameraDepthLowRes, beside, 0).r - here);
        if (apart < best) { best = apart; at = beside; }
    }
#endif
    vec4 small = textureLod(_MainTex, at, 0);
    pixel = vec4(small.rgb * _OSPIntensityRecover, small.a);
}
