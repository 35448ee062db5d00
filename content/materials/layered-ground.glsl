// Ground that is a usual mesh, in up to three layers with textures of their own. Its vertices say by red, green and blue how much of each is there.
#shader Bay/Layered ground
uniform sampler2DArray _SplatArr = white;
uniform sampler2DArray _NormalArr = normal;
uniform sampler2DArray _MSEArr = black;                 // metal, smoothness, and how much of the sky is hidden
uniform float _tilingX[16];                             // repeats in ten metres
uniform float _tilingY[16];
uniform float _offsetX[16];
uniform float _offsetY[16];
uniform vec4 _TintColor[16];
uniform float _TerrainHeightWeight[16];                 // how sharply what stands out covers its neighbours; below 0: not at all
uniform float _TerrainNormalPower[16];
uniform float _TerrainNormalScale[16];
uniform float _TerrainMetallic[16];
uniform float _TerrainSmoothness[16];
uniform float _TerrainSpecular[16];
uniform float _TerrainHasMask[16];                      // the third texture counts, in place of the numbers
uniform float _TerrainHeightAOStart[16];                // between these heights of the texture it is darker: joints and cracks
uniform float _TerrainHeightAOEnd[16];
uniform float _TerrainUseOpacityAsDensityParam[16];     // its texture says where it is, too
varying vec3 place;
varying vec3 normal;
varying vec3 cover;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    normal = toWorldDirection(vertexNormal);
    cover = vertexColour.rgb;
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec3 n = normalize(normal), colour = vec3(0);
    vec2 slope = vec2(0);
    float all = 0, shine = 0, metal = 0;
    for (int i = 0; i < 3; i++) {
        if (cover[i] < 0.004) continue;
        vec3 at = vec3(place.xz * 0.1 * vec2(_tilingX[i], _tilingY[i]) + vec2(_offsetX[i], _offsetY[i]), i);
        vec4 seen = texture(_SplatArr, at), surface = texture(_MSEArr, at);
        float height = dot(seen.rgb, vec3(0.333)), weight = cover[i] * exp2((height - 0.5) * max(_TerrainHeightWeight[i], 0) * 14);
        if (_TerrainUseOpacityAsDensityParam[i] > 0) weight *= seen.a;
        float open = _TerrainHeightAOEnd[i] > _TerrainHeightAOStart[i] ? mix(0.45, 1, smoothstep(_TerrainHeightAOStart[i], _TerrainHeightAOEnd[i], height)) : 1;
        bool masked = _TerrainHasMask[i] > 0;
        colour += seen.rgb * toLinear(_TintColor[i].rgb) * (open * (masked ? 1 - surface.b : 1) * weight);
        slope += (texture(_NormalArr, at).rg - 0.502) * (_TerrainNormalPower[i] * (1 + _TerrainNormalScale[i]) * weight);
        shine += (masked ? surface.g : max(_TerrainSmoothness[i], _TerrainSpecular[i])) * weight;
        metal += (masked ? surface.r : _TerrainMetallic[i]) * weight;
        all += weight;
    }
    all = max(all, 1e-4);
    colour /= all;
    n = normalize(n + vec3(slope.x, 0, slope.y) / all);
    vec3 ray = normalize(place - camera.position), mirrored = mirroredAt(reflect(ray, n)) * mix(vec3(1), colour, clamp(metal / all, 0, 1));
    vec3 lit = mix(litAt(colour, place, n, 0.5), mirrored, shine / all * mix(0.15, 1, pow(1 - max(dot(n, -ray), 0), 4)));
    pixel = vec4(fogged(lit, place), 1);
}
#pass Shadow
