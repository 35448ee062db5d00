// One picture of an atlas on an upright quad: 64 of its pixels are a metre.
#shader Bay/Atlas quad
#queue 3000
#cull off
#depth less-equal off
#blend _DecalSrcBlend _DecalDstBlend
#include sprite-plane.glsl
uniform int _DecalSrcBlend = 5;
uniform int _DecalDstBlend = 10;
#pass Forward
#vertex
void main() { standUpright(vec2(0)); }
#fragment
void main() {
    vec4 seen = texture(_MainTex, uv);
    pixel = vec4(fogged(seen.rgb * _Color.rgb * lightAt(place, vec3(0, 1, 0)), place), seen.a * _Alpha);
}
