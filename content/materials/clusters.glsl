// Cuts the view of a camera or a box of the world into clusters, and finds the lamps that reach into each. A group for each slice.
#kernel ClusterGenerate 16 16
#kernel LightAssign 16 16

uniform float _numClusterX = 16;
uniform float _numClusterY = 16;
uniform float _numClusterZ = 64;
uniform int _inWorldSpace;
uniform mat4 _vpMatrixInv;
uniform float _farOverNear = 1000;
uniform vec4 minBound;
uniform vec4 maxBound;
uniform int _numLights;
uniform int _maxNumLightsPerCluster = 16;

struct Lamp { vec4 colour; vec4 place; };               // how bright, how far it reaches
buffer _clusterBuffer { float corners[]; };             // eight of each cluster
readonly buffer _lightBuffer { Lamp lamps[]; };
buffer _lightAssignBuffer { uint assigned[]; };
buffer _assignTable { uvec2 table[]; };                 // where its lamps begin, and how many there are

uint clusterAt(uvec2 at) { return (gl_WorkGroupID.x * uint(_numClusterY) + at.y) * uint(_numClusterX) + at.x; }

vec3 unprojected(vec2 at, float depth) {
    vec4 p = _vpMatrixInv * vec4(at * 2 - 1, depth, 1);
    return p.xyz / p.w;
}

// Slices of a view grow with the distance.
vec3 cornerAt(vec3 at) {
    if (_inWorldSpace != 0) return mix(minBound.xyz, maxBound.xyz, at);
    return mix(unprojected(at.xy, -1), unprojected(at.xy, 1), (pow(_farOverNear, at.z) - 1) / (_farOverNear - 1));
}

void ClusterGenerate() {
    vec3 counts = vec3(_numClusterX, _numClusterY, _numClusterZ);
    for (uint y = gl_LocalInvocationID.y; y < uint(_numClusterY); y += 16u) for (uint x = gl_LocalInvocationID.x; x < uint(_numClusterX); x += 16u) {
        uint first = clusterAt(uvec2(x, y)) * 24u;
        for (uint i = 0u; i < 8u; i++) {
            vec3 corner = cornerAt((vec3(x, y, gl_WorkGroupID.x) + vec3(i & 1u, i >> 1 & 1u, i >> 2)) / counts);
            for (uint k = 0u; k < 3u; k++) corners[first + i * 3u + k] = corner[k];
        }
    }
}

void LightAssign() {
    for (uint y = gl_LocalInvocationID.y; y < uint(_numClusterY); y += 16u) for (uint x = gl_LocalInvocationID.x; x < uint(_numClusterX); x += 16u) {
        uint cluster = clusterAt(uvec2(x, y)), count = 0u, first = cluster * uint(_maxNumLightsPerCluster);
        vec3 low = vec3(1e30), high = vec3(-1e30);
        for (uint i = 0u; i < 8u; i++) {
            uint at = cluster * 24u + i * 3u;
            vec3 corner = vec3(corners[at], corners[at + 1u], corners[at + 2u]);
            low = min(low, corner);
            high = max(high, corner);
        }
        for (int i = 0; i < _numLights && count < uint(_maxNumLightsPerCluster); i++) {
            vec3 away = clamp(lamps[i].place.xyz, low, high) - lamps[i].place.xyz;
            if (dot(away, away) <= lamps[i].place.w * lamps[i].place.w) assigned[first + count++] = uint(i);
        }
        table[cluster] = uvec2(first, count);
    }
}
