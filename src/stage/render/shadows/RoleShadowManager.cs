using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;
using Engine.Scenes;
using Game.Render.RoleShadow;
using Vexmoor.Base;
using ZkQS;

namespace Client.Stage;

/// <summary>Knows all soft shadows of figures, and where they lie in this frame. <see cref="RoleShadowRenderFeature"/> draws them at once.</summary>
public sealed unsafe class RoleShadowManager : SingletonBehaviour<RoleShadowManager> {
    public const int MAX_CAPACITY = 512;

    readonly TransformList m_TransformArray = new();
    readonly List<IRoleShadowObject> m_OrderedShadowList = new(MAX_CAPACITY);       // each by its place in the arrays
    readonly HashSet<IRoleShadowObject> m_AllShadowList = new(MAX_CAPACITY);        // also those that no camera sees now
    NativeArray<ShadowTSRData> m_DataBuffer = new(MAX_CAPACITY);
    NativeArray<float> m_AlphaBuffer = new(MAX_CAPACITY);
    JobHandle m_CollectHandle;
    int m_LayerMask;
    bool m_bLayerMaskEnabled;

    /// <summary>None before the first shadow.</summary>
    internal static RoleShadowManager? Present { get => field.Alive() ? field : null; private set; }

    /// <summary>Gives an object a shadow, and its place among them; -1 without one.</summary>
    public static int AddTransform(IRoleShadowObject shadowObject) => Instance.Add(shadowObject);

    public static void RemoveTransform(IRoleShadowObject shadowObject) => Present?.Remove(shadowObject);

    /// <summary>Whoever casts it is on another layer now.</summary>
    internal static void FollowLayer(IRoleShadowObject shadow) {
        if (Present is not { m_bLayerMaskEnabled: true } all || !all.m_AllShadowList.Contains(shadow)) return;
        all.Remove(shadow);
        all.Add(shadow);
    }

    /// <summary>How dark the shadow at a place is.</summary>
    public static void UpdateAlpha(int index, float alpha) { if (index is >= 0 and < MAX_CAPACITY) Instance.m_AlphaBuffer[index] = alpha; }

    /// <summary>Machines that draw the least have flat shadows.</summary>
    public static bool IsPoorDevice() => QS_RenderLevel.ShaderDetail <= 100;

    public IReadOnlyList<IRoleShadowObject> GetOrderedShadowList() => m_OrderedShadowList;

    /// <summary>Only objects in these layers have a shadow.</summary>
    public void EnableLayerMask(int mask) {
        (m_bLayerMaskEnabled, m_LayerMask) = (true, mask);
        Rebuild();
    }

    /// <summary>Waits for the job that collects them.</summary>
    public ReadOnlySpan<ShadowTSRData> GetRenderData() {
        m_CollectHandle.Wait();
        return m_DataBuffer.Span[..m_OrderedShadowList.Count];
    }

    public void ScheduleCollect() {
        if (m_OrderedShadowList.Count == 0) return;
        m_CollectHandle.Wait();
        var job = new CollectTransformJob { data = m_DataBuffer.Pointer, alphaBuffer = m_AlphaBuffer.Pointer, isPoorDevice = IsPoorDevice() };
        m_CollectHandle = Job.Each(job, m_TransformArray, writes: false, batch: 4);
    }

    protected override void OnCreated() {
        Present = this;
        QS_RenderLevel.OnCameraMaskChange += EnableLayerMask;
        QS_RenderLevel.OnCameraMaskReset += SeeAll;
        if (QS_RenderLevel.Seen.Value is { } mask) EnableLayerMask(mask);          // it was told before there was any shadow
    }

    protected override void OnLateUpdate() { if (Camera.Main != null) ScheduleCollect(); }

    protected override void OnDestroyed() {
        QS_RenderLevel.OnCameraMaskChange -= EnableLayerMask;
        QS_RenderLevel.OnCameraMaskReset -= SeeAll;
        m_CollectHandle.Wait();
        m_DataBuffer.Dispose();
        m_AlphaBuffer.Dispose();
        m_TransformArray.Dispose();
        m_OrderedShadowList.Clear();
        base.OnDestroyed();
    }

    int Add(IRoleShadowObject shadow) {
        if (shadow.GetShadowTransform() is not { } transform || !m_AllShadowList.Add(shadow)) return -1;
        if (IsSeen(shadow)) return Activate(shadow, transform);
        shadow.SetShadowIndex(-1);
        return -1;
    }

    void Remove(IRoleShadowObject shadow) {
        if (!m_AllShadowList.Remove(shadow)) return;
        int index = m_OrderedShadowList.IndexOf(shadow), last = m_OrderedShadowList.Count - 1;
        if (index < 0) return;
        m_CollectHandle.Wait();
        m_TransformArray.RemoveAt(index);
        m_OrderedShadowList[index] = m_OrderedShadowList[last];
        m_OrderedShadowList.RemoveAt(last);
        if (index != last) {
            m_AlphaBuffer[index] = m_AlphaBuffer[last];
            m_OrderedShadowList[index].SetShadowIndex(index);
        }
        shadow.SetShadowIndex(-1);
        if (last == MAX_CAPACITY - 1) Refill();
    }

    int Activate(IRoleShadowObject shadow, Transform transform) {
        int index = m_OrderedShadowList.Count;
        if (index >= MAX_CAPACITY) return -1;
        m_CollectHandle.Wait();
        m_TransformArray.Add(transform);
        m_OrderedShadowList.Add(shadow);
        m_AlphaBuffer[index] = shadow.ShadowAlpha();
        shadow.SetShadowIndex(index);
        return index;
    }

    /// <summary>A place has become free: somebody who waits for one gets it.</summary>
    void Refill() {
        foreach (var shadow in m_AllShadowList)
            if (shadow.GetShadowTransform() is { } transform && transform.Alive() && IsSeen(shadow) && !m_OrderedShadowList.Contains(shadow)) {
                Activate(shadow, transform);
                return;
            }
    }

    void SeeAll() {
        m_bLayerMaskEnabled = false;
        Rebuild();
    }

    void Rebuild() {
        m_CollectHandle.Wait();
        foreach (var shadow in m_OrderedShadowList) shadow.SetShadowIndex(-1);
        m_OrderedShadowList.Clear();
        m_TransformArray.Dispose();
        foreach (var shadow in m_AllShadowList)
            if (shadow.GetShadowTransform() is { } transform && transform.Alive() && IsSeen(shadow)) Activate(shadow, transform);
    }

    bool IsSeen(IRoleShadowObject shadow) => !m_bLayerMaskEnabled || (m_LayerMask >> shadow.ShadowLayer() & 1) != 0;
}
