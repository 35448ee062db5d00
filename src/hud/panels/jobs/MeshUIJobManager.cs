using System.Numerics;
using Client.Hud;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Vexmoor.Base;

namespace HUDUber;

/// <summary>The memory of all panels, and the jobs that make one mesh of them in each frame. Whoever asks for a record while they run waits for them.</summary>
public sealed unsafe class MeshUIJobManager : SingletonBehaviour<MeshUIJobManager> {
    public const int MaxPanelCount = 500, MaxNodeCount = 2000, MaxSpriteCount = 8000, MaxVertCount = 4 * MaxSpriteCount;

    static readonly Bounds everywhere = new(default, new(1e4f));        // nobody works out how far the quads reach

    readonly NativeSharedIndices triangles = new();
    NativeArray<Vector3> m_kVertexArray;
    NativeArray<Vector4> m_kUvArray;
    NativeArray<Colour> m_kColorArray;
    NativeArray<PanelData> m_kPanelDataArray;
    NativeArray<DrawData> m_kDrawDataArray;
    NativeList<int> m_kPanelDataIdxArray;               // while jobs run, as long as there are panels
    NativeArray<int> m_kDrawDataIdxArray;
    RecordNumbers panels = new(0), draws = new(0);
    JobHandle m_kJobHandle;
    bool m_bStartJob;
    Mesh? prepared;                                     // has its triangles

    /// <summary>The panels and draw records of this frame, and all quads of the latter.</summary>
    internal int m_iPanelDataCnt, m_iDrawDataCnt, m_iSpriteCnt;

    public override void Init() {
        if (m_kVertexArray.Length > 0) return;
        (m_kVertexArray, m_kUvArray, m_kColorArray) = (new(MaxVertCount), new(MaxVertCount), new(MaxVertCount));
        m_kPanelDataArray = new(MaxPanelCount);
        m_kPanelDataIdxArray = new(MaxPanelCount);
        m_kDrawDataArray = new(MaxNodeCount);
        m_kDrawDataIdxArray = new(MaxNodeCount);
        (panels, draws) = (new(MaxPanelCount), new(MaxNodeCount));
        triangles.AddRef();
    }

    public override void Uninit() {
        if (m_kVertexArray.Length == 0) return;
        Wait();
        foreach (ref var draw in m_kDrawDataArray.Span) draw.Dispose();
        m_kVertexArray.Dispose();
        m_kUvArray.Dispose();
        m_kColorArray.Dispose();
        m_kPanelDataArray.Dispose();
        m_kPanelDataIdxArray.Dispose();
        m_kDrawDataArray.Dispose();
        m_kDrawDataIdxArray.Dispose();
        triangles.RemoveRef();
        (panels, draws, m_iPanelDataCnt, m_iDrawDataCnt, m_iSpriteCnt, m_bStartJob, prepared) = (new(0), new(0), 0, 0, 0, false, null);
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        Uninit();
    }

    // ---- records ----

    /// <summary>-1, and an error, when all are in use.</summary>
    public int GetFreePanelData() {
        int index = panels.Take();
        if (index < 0) MDebug.singleton.AddErrorLog("PanelData 分配失败,当前使用中PanelData已达上限");
        return index;
    }

    /// <summary>-1, and an error, when all are in use.</summary>
    public int GetFreeDrawData() {
        int index = draws.Take();
        if (index < 0) {
            MDebug.singleton.AddErrorLogF("DrawData 分配失败,当前使用中DrawData已达上限, idx:{0}, dataArrayLength:{1}, availDrawQueueCount:{2}",
                draws.Next, m_kDrawDataArray.Length, draws.Waiting);
        }
        return index;
    }

    public void ReleasePanelData(int index) => panels.Release(index);
    public void ReleaseDrawData(int index) => draws.Release(index);

    /// <summary>There is no room for another panel.</summary>
    public bool IsOverSize() => panels.IsEmpty || draws.IsEmpty;

    public ref PanelData GetPanelData(int index) { Wait(); return ref m_kPanelDataArray[index]; }
    public ref DrawData GetDrawData(int index) { Wait(); return ref m_kDrawDataArray[index]; }
    public Span<int> GetPanelDataIdxArray() {
        m_kPanelDataIdxArray.SetCount(MaxPanelCount);   // which empties what is new
        return m_kPanelDataIdxArray.Span;
    }
    public Span<int> GetDrawDataIdxArray() => m_kDrawDataIdxArray.Span;

    // ---- each frame ----

    /// <summary>Before anything that jobs read is changed.</summary>
    internal void Wait() => m_kJobHandle.Wait();

    /// <summary>Begins to draw the panels that are listed.</summary>
    internal void OnDraw(Matrix4 cameraVP, Vector2 halfCanvas, float clipBorder) {
        if (m_iPanelDataCnt < 1 && m_iDrawDataCnt < 1) return;
        m_bStartJob = true;
        m_kPanelDataIdxArray.SetCount(m_iPanelDataCnt);
        var panelData = m_kPanelDataArray.Pointer;
        var placed = Job.Each(new PanelCalcParallel {
            m_pPanelDataArray = panelData, m_pPanelDataIdxArray = m_kPanelDataIdxArray.Pointer,
            MainCameraVP = cameraVP, HalfCanvasSize = halfCanvas, ClipBorder = clipBorder
        }, m_iPanelDataCnt, BatchFor(m_iPanelDataCnt, Job.WorkerCount));
        m_kJobHandle = Job.Sort(m_kPanelDataIdxArray.Array, new PanelDataComparer { m_pPanelDataArray = panelData }, placed);
        if (m_iDrawDataCnt < 1) return;
        m_kJobHandle = Job.Each(new MeshUIDrawParallel {
            m_pVertexArray = m_kVertexArray.Pointer, m_pUvArray = m_kUvArray.Pointer, m_pColorArray = m_kColorArray.Pointer,
            m_pPanelDataArray = panelData, m_pDrawDataArray = m_kDrawDataArray.Pointer, m_pDrawDataIdxArray = m_kDrawDataIdxArray.Pointer
        }, m_iDrawDataCnt, BatchFor(m_iDrawDataCnt, Job.WorkerCount), m_kJobHandle);
    }

    /// <summary>Shows what the jobs have drawn.</summary>
    internal void FinishDraw(Mesh mesh) {
        if (!m_bStartJob) return;
        Wait();
        m_bStartJob = false;
        ApplyMesh(mesh);
    }

    void ApplyMesh(Mesh mesh) {
        if (prepared != mesh) {
            prepared = mesh;
            mesh.Clear();
            mesh.SetIndices(triangles.GetData().Span[..(6 * MaxSpriteCount)]);
            mesh.Bounds = everywhere;
        }
        mesh.DrawOnly(0, 6 * m_iSpriteCnt);
        int count = 4 * m_iSpriteCnt;
        mesh.SetForFrame<Vector4>(m_kVertexArray.Span[..count], m_kColorArray.Span[..count], m_kUvArray.Span[..count]);
    }

    /// <summary>What the last jobs have written.</summary>
    internal ReadOnlySpan<Vector3> Vertices => m_kVertexArray.Span[..(4 * m_iSpriteCnt)];
    internal ReadOnlySpan<Vector4> Uvs => m_kUvArray.Span[..(4 * m_iSpriteCnt)];
    internal ReadOnlySpan<Colour> Colours => m_kColorArray.Span[..(4 * m_iSpriteCnt)];

    internal static int BatchFor(int items, int workers) => workers == 0 ? 64 : Math.Clamp(items / (4 * workers), 64, 256);
}
