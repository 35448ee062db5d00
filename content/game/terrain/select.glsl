// Chooses the nodes and patches of a terrain that are drawn. The jobs of the client do the same, step by step.
#kernel TraverseQuadTree 64
#kernel ResetLodMap 8 8
#kernel EnforceLodTransitions 256
#kernel RebuildLodNodes 8 8
#kernel BuildPatches 4
#keyword Evaluate_DistanceToCamera Evaluate_ScreenPercentage NODE_BOUNDS_DEBUG PATCH_BOUNDS_DEBUG

uniform int PassLOD;
uniform int ForceLodBias;
uniform int _MaxLOD;
uniform int Node_Patch_Num = 1;
uniform int PowerOfTwoNode_Patch_Num;
uniform int LodMapWidth;
uniform int LodMapHeight;
uniform vec4 WorldLodParams;                // sides of a patch and of a node of the coarsest level
uniform vec4 _SquareTerrainSize;
uniform mat4 _ObjectToWorldMatrix;
uniform vec4 _CameraPositionWS;
uniform vec4 _CameraFrustumPlanes[6];
uniform vec4 _NodeEvaluationC;
uniform float _CachedkC;
uniform float _CachedSqrSplatDistance;
uniform int _BoundsHeightRedundance;        // metres that boxes for developers are taller than the ground in them
uniform sampler2D MinMaxHeightTexture = black;
layout(r32f) coherent uniform image2D _LodMap;         // for each node of the finest level the level that is drawn there, or -1

buffer Counters { uint nodes; uint finals; uint patches; uint unused; };
readonly buffer ConsumeNodeList { uvec2 consumed[]; };
buffer AppendNodeList { uvec2 appended[]; };
buffer AppendFinalNodeList { uvec4 finalNodes[]; };    // place, level, 1 when all of it is in view
buffer CulledPatchList { uint patchWords[]; };         // seven for each
buffer PatchBoundsList { vec4 boxes[]; };              // for developers: middle and half size of each patch and of its node

const uint mostGroups = 65535u;

float lodAt(int x, int y) { return x >= 0 && y >= 0 && x < LodMapWidth && y < LodMapHeight ? imageLoad(_LodMap, ivec2(x, y)).r : 0; }

void boxOf(vec2 centre, float half_, float lowest, float highest, out vec3 middle, out vec3 extent) {
    vec3 a = (_ObjectToWorldMatrix * vec4(centre.x - half_, lowest, centre.y - half_, 1)).xyz, b = (_ObjectToWorldMatrix * vec4(centre.x + half_, highest, centre.y + half_, 1)).xyz;
    middle = (a + b) / 2;
    extent = abs((b - a) / 2);
}

bool isOutside(vec3 middle, vec3 extent, inout uint isInside) {
    for (int i = 0; i < 6; i++) {
        vec4 plane = _CameraFrustumPlanes[i];
        float at = dot(plane, vec4(middle, 1)), reach = dot(abs(plane.xyz), extent);
        if (at + reach < 0) return true;
        if (at - reach < 0) isInside = 0u;
    }
    return false;
}

bool isTooCoarse(vec3 middle, vec3 extent, vec2 centre, float size, vec4 height) {
#ifdef Evaluate_ScreenPercentage
    return distance(_CameraPositionWS.xyz, (_ObjectToWorldMatrix * vec4(centre.x, height.g * _SquareTerrainSize.y, centre.y, 1)).xyz) < _NodeEvaluationC.x * size;
#else
    float error = height.b * _SquareTerrainSize.y + height.a * 0.00390625;
    if (_CachedSqrSplatDistance != 0) return _CachedSqrSplatDistance * error > _CachedkC;
    vec3 away = max(abs(_CameraPositionWS.xyz - middle) - extent, 0);
    return dot(away, away) < _CachedkC * _CachedkC * error * error;
#endif
}

// A group for each node of this level: it is out of view, split into four, or final. All threads write its level into the map.
shared bool isFinal;

void TraverseQuadTree() {
    uvec2 node = consumed[gl_WorkGroupID.x];
    if (gl_LocalInvocationIndex == 0u) {
        isFinal = false;
        float size = WorldLodParams.y / float(1 << (_MaxLOD - PassLOD));
        vec2 centre = (vec2(node) + 0.5) * size;
        vec4 height = texelFetch(MinMaxHeightTexture, ivec2(node), PassLOD + PowerOfTwoNode_Patch_Num);
        vec3 middle, extent;
        boxOf(centre, size / 2, height.r * _SquareTerrainSize.y, height.g * _SquareTerrainSize.y, middle, extent);
        uint isInside = 1u;
        if (centre.x - size / 2 < _SquareTerrainSize.x && centre.y - size / 2 < _SquareTerrainSize.z && !isOutside(middle, extent, isInside)) {
            isFinal = PassLOD == ForceLodBias || !isTooCoarse(middle, extent, centre, size, height);
            if (isFinal) {
                uint at = atomicAdd(finals, 1u);
                if (at < uint(finalNodes.length())) finalNodes[at] = uvec4(node, PassLOD, isInside);
            } else {
                uint at = atomicAdd(nodes, 4u);
                if (at + 3u < min(uint(appended.length()), mostGroups)) for (uint i = 0u; i < 4u; i++) appended[at + i] = node * 2u + uvec2(i & 1u, i >> 1);
                else atomicAdd(nodes, uint(-4));
            }
        }
    }
    barrier();
    if (!isFinal) return;
    int side = 1 << PassLOD;
    for (int i = int(gl_LocalInvocationIndex); i < side * side; i += 64) imageStore(_LodMap, ivec2(node) * side + ivec2(i % side, i / side), vec4(PassLOD));
}

void ResetLodMap() {
    ivec2 at = ivec2(gl_GlobalInvocationID.xy);
    if (at.x < LodMapWidth && at.y < LodMapHeight) imageStore(_LodMap, at, vec4(-1));
}

void refine(ivec2 node, int lod) {
    if (node.x < 0 || node.y < 0 || node.x << lod >= LodMapWidth || node.y << lod >= LodMapHeight) return;
    int side = 2 << lod;
    ivec2 first = (node >> 1) * side;
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++) if (imageLoad(_LodMap, first + ivec2(x, y)).r > lod) imageStore(_LodMap, first + ivec2(x, y), vec4(lod));
}

// From fine to coarse: what is finer than a node of this level may only have neighbours of this level or finer.
void EnforceLodTransitions() {
    for (int lod = 1; lod < _MaxLOD; lod++) {
        int across = LodMapWidth >> lod, all = across * (LodMapHeight >> lod), side = 1 << lod;
        for (int i = int(gl_LocalInvocationIndex); i < all; i += 256) {
            ivec2 node = ivec2(i % across, i / across);
            float coarsest = -1;
            for (int k = 0; k < side * side && coarsest < lod; k++) coarsest = max(coarsest, imageLoad(_LodMap, node * side + ivec2(k % side, k / side)).r);
            if (coarsest != lod - 1) continue;
            refine(node - ivec2(1, 0), lod);
            refine(node + ivec2(1, 0), lod);
            refine(node - ivec2(0, 1), lod);
            refine(node + ivec2(0, 1), lod);
        }
        memoryBarrierImage();
        barrier();
    }
}

void RebuildLodNodes() {
    ivec2 at = ivec2(gl_GlobalInvocationID.xy);
    if (at.x >= LodMapWidth || at.y >= LodMapHeight) return;
    int lod = int(imageLoad(_LodMap, at).r);
    if (lod < 0 || (at.x & (1 << lod) - 1) != 0 || (at.y & (1 << lod) - 1) != 0) return;
    uint to = atomicAdd(finals, 1u);
    if (to < min(uint(finalNodes.length()), mostGroups)) finalNodes[to] = uvec4(at >> lod, lod, 0);
    else atomicAdd(finals, uint(-1));
}

#if defined(NODE_BOUNDS_DEBUG) || defined(PATCH_BOUNDS_DEBUG)
void showBox(uint at, ivec2 place, float size, int mip) {
    if (at + 1u >= uint(boxes.length())) return;
    vec4 height = texelFetch(MinMaxHeightTexture, place, mip) * _SquareTerrainSize.y;
    vec3 middle, extent;
    boxOf((vec2(place) + 0.5) * size, size / 2, height.r - _BoundsHeightRedundance, height.g + _BoundsHeightRedundance, middle, extent);
    boxes[at] = vec4(middle, 1);
    boxes[at + 1u] = vec4(extent, 0);
}
#endif

uint coarser(int x, int y, int lod) { return uint(max(0, int(lodAt(x, y)) - lod)); }

void BuildPatches() {
    uvec4 node = finalNodes[gl_WorkGroupID.x];
    int n = Node_Patch_Num, lod = int(node.z), last = n - 1;
    float size = WorldLodParams.y / float(1 << (_MaxLOD - lod)) / n;
    for (int i = int(gl_LocalInvocationIndex); i < n * n; i += 4) {
        ivec2 inside = ivec2(i % n, i / n), at = ivec2(node.xy) * n + inside;
        vec2 centre = (vec2(at) + 0.5) * size;
        if (centre.x - size / 2 >= _SquareTerrainSize.x || centre.y - size / 2 >= _SquareTerrainSize.z) continue;
        if (node.w != 1u) {
            vec4 height = texelFetch(MinMaxHeightTexture, at, lod);
            vec3 middle, extent;
            boxOf(centre, size, height.r * _SquareTerrainSize.y - 0.1, height.g * _SquareTerrainSize.y + 0.1, middle, extent);
            uint isInside = 0u;
            if (isOutside(middle, extent, isInside)) continue;
        }
        uint slot = atomicAdd(patches, 1u);
        if ((slot + 1u) * 7u > uint(patchWords.length())) { atomicAdd(patches, uint(-1)); continue; }
#ifdef PATCH_BOUNDS_DEBUG
        showBox(slot * 4u, at, size, lod);
#endif
#ifdef NODE_BOUNDS_DEBUG
        showBox(slot * 4u + 2u, ivec2(node.xy), size * n, lod + PowerOfTwoNode_Patch_Num);
#endif
        ivec2 low = ivec2(node.xy) << lod, top = low + (1 << lod) - 1;
        patchWords[slot * 7u] = floatBitsToUint(centre.x);
        patchWords[slot * 7u + 1u] = floatBitsToUint(centre.y);
        patchWords[slot * 7u + 2u] = node.z;
        patchWords[slot * 7u + 3u] = inside.x == 0 ? coarser(low.x - 1, low.y, lod) : 0u;
        patchWords[slot * 7u + 4u] = inside.y == 0 ? coarser(low.x, low.y - 1, lod) : 0u;
        patchWords[slot * 7u + 5u] = inside.x == last ? coarser(top.x + 1, low.y, lod) : 0u;
        patchWords[slot * 7u + 6u] = inside.y == last ? coarser(low.x, top.y + 1, lod) : 0u;
    }
}
