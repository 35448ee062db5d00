// Lamps by the hundred: space is cut into clusters, and each knows the few lamps that reach into it. For the fragment part of surfaces.
uniform int _clusterSpace = 0;                          // 0: there are no lamps; 1: clusters of a box in the world; 2: of what the camera sees
uniform float _numClusterX = 1;
uniform float _numClusterY = 1;
uniform float _numClusterZ = 1;
uniform vec4 minBound;
uniform vec4 maxBound;
uniform colour _TQCAmbientColor = vec4(0);              // what comes from no lamp

readonly buffer _lightBuffer { vec4 manyLamps[]; };      // colour and how bright, place and how far it reaches
readonly buffer _lightAssignBuffer { uint lampsOfClusters[]; };
readonly buffer _assignTable { uvec2 clusterTable[]; }; // where its lamps begin, and how many there are

vec3 manyLampsAt(vec3 place, vec3 normal) {
    if (_clusterSpace == 0) return _TQCAmbientColor.rgb;
    vec3 counts = vec3(_numClusterX, _numClusterY, _numClusterZ), at = (place - minBound.xyz) / (maxBound.xyz - minBound.xyz);
    if (_clusterSpace == 2) {
        vec4 seen = toClip(place);
        float farOverNear = camera.far / camera.near;   // slices grow with the distance
        at = vec3(seen.xy / seen.w * 0.5 + 0.5, log2(1 + (seen.w - camera.near) / (camera.far - camera.near) * (farOverNear - 1)) / log2(farOverNear));
    }
    if (any(lessThan(at, vec3(0))) || any(greaterThanEqual(at, vec3(1)))) return _TQCAmbientColor.rgb;
    uvec3 cluster = uvec3(at * counts);
    uvec2 own = clusterTable[(cluster.z * uint(_numClusterY) + cluster.y) * uint(_numClusterX) + cluster.x];
    vec3 sum = _TQCAmbientColor.rgb, n = normalize(normal);
    for (uint i = 0u; i < own.y; i++) {
        uint lamp = lampsOfClusters[own.x + i] * 2u;
        vec4 colour = manyLamps[lamp], at = manyLamps[lamp + 1u];
        vec3 way = at.xyz - place;
        float square = dot(way, way), left = clamp(1 - square / (at.w * at.w), 0, 1);
        if (left > 0) sum += toLinear(colour.rgb) * (colour.a * left * left / (1 + square) * (dot(n, way) * inversesqrt(square + 1e-6) * 0.5 + 0.5));
    }
#ifdef LIGHTMAP
    if (engine_HoldsTimes) sum *= texture(_CustomShadowMask, engine_LightmapUv).a;          // they stand still: what is in their way is known
#endif
    return sum;
}
