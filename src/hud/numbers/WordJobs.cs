using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;

namespace Client.Hud;

/// <summary>Back to front: by priority, then by that of the target, then by age.</summary>
unsafe struct CellIndexComparer : IComparer<int> {
    public DrawData* drawDatas;

    public readonly int Compare(int a, int b) {
        if (a == b) return 0;
        ref var first = ref drawDatas[a];
        ref var second = ref drawDatas[b];
        if (first.eWordPriority != second.eWordPriority) return first.eWordPriority.CompareTo(second.eWordPriority);
        return first.iTargetPriority != second.iTargetPriority ? first.iTargetPriority.CompareTo(second.iTargetPriority) : first.iTimeOrder - second.iTimeOrder;
    }
}

/// <summary>Gives each word its place in the mesh. When they don't all fit, those in front do.</summary>
unsafe struct CalcPrimOffsetJob : IJob {
    public DrawData* kDrawDatas;
    public int* kDrawOrders;
    public int iLength;
    public int* kPrimOffsetRef;

    public readonly void Run() {
        int first = iLength, quads = 0;
        while (first > 0 && quads + kDrawDatas[kDrawOrders[first - 1]].iDrawCount <= HUDBaseHelper.MostQuads)
            quads += kDrawDatas[kDrawOrders[--first]].iDrawCount;
        for (int i = 0, next = 0; i < iLength; i++) {
            ref var data = ref kDrawDatas[kDrawOrders[i]];
            data.iPrimOffset = i < first ? -1 : next;
            if (i >= first) next += data.iDrawCount;
        }
        *kPrimOffsetRef = quads;
    }
}

/// <summary>Moves a word on, and writes its quads to the mesh.</summary>
unsafe struct DrawParallel : IItemJob {
    public NativeArray<Vector3> kMeshVertices, kMeshUvs;
    public NativeArray<Colour> kMeshColors;
    public Matrix4 kMainCameraVP;
    public Vector2 kHalfCanvasSize;
    public DrawData* kDrawDatas;
    public Vector4* kSharedVectorPool;
    public WordLink* kLinks;
    public float fGlobalScale, fNear;
    public bool bEnableScaleRange;

    public readonly void Run(int i) {
        ref var data = ref kDrawDatas[i];
        kLinks[i].State->Apply(data.kOriginOffsetDir, ref data.kPathOffset, ref data.fScale, ref data.kColor, data.fPassTime);
        if (data.bIsFollow) data.kOriginWorldPos = data.kTargetPos + data.kOriginWorldOffset;
        var clip = kMainCameraVP * new Vector4(data.kOriginWorldPos, 1);
        data.kOriginUIOffset = clip.W != 0 ? kHalfCanvasSize * new Vector2(clip.X, clip.Y) / clip.W : default;
        if (data.iPrimOffset < 0) return;

        float scale = data.fScale * fGlobalScale;
        if (bEnableScaleRange) scale = Math.Clamp(scale, 0.8f, 1.5f);
        if (clip.W < fNear && clip.W != 0) scale = 0;   // behind the eye, or so near that it would jump about
        var at = new Vector2(data.GetOffsetX(fGlobalScale), data.GetOffsetY(fGlobalScale));
        var quad = kSharedVectorPool + i * DrawData.PoolSize;
        for (int k = 0; k < data.iDrawCount; k++, quad += 2) {
            var (uv, box) = (quad[0], quad[1] * scale + new Vector4(at, at.X, at.Y));
            int v = 4 * (data.iPrimOffset + k);
            Write(v, box.X, box.Y, uv.X, uv.Y, data.kColor);
            Write(v + 1, box.X, box.W, uv.X, uv.W, data.kColor);
            Write(v + 2, box.Z, box.W, uv.Z, uv.W, data.kColor);
            Write(v + 3, box.Z, box.Y, uv.Z, uv.Y, data.kColor);
        }
    }

    readonly void Write(int vertex, float x, float y, float u, float v, Colour colour) {
        kMeshVertices.Pointer[vertex] = new(x, y, 0);
        kMeshUvs.Pointer[vertex] = new(u, v, 0);
        kMeshColors.Pointer[vertex] = colour;
    }
}

/// <summary>How a part of a word moves, and where the other part is; -1: there is none.</summary>
unsafe struct WordLink { public MotionState* State; public int Other; }
