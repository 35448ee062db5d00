using System.Numerics;
using Client.Hud;
using Engine;

namespace HUDUber;

/// <summary>A panel over something in the world: a tree of images, texts and rows, which scripts know by their numbers.</summary>
public sealed partial class Panel : Layout {
    /// <summary>How many nodes it has, itself among them.</summary>
    [Stored] public int m_iChildCount;
    /// <summary>How small and how large it can get.</summary>
    [Stored] public Vector2 m_kScaleRange = new(0.5f, 2);
    /// <summary>Higher ones are drawn first, below the others.</summary>
    [Stored] public int m_iPriority = 10;

    /// <summary>-1: it is not in use.</summary>
    public int m_iMeshUIId { get; private set; } = -1;
    public string m_kPanelName { get; internal set; } = "";
    /// <summary>By their numbers; the first is the panel itself.</summary>
    internal readonly List<Graphic> m_kNodeList = [];
    internal readonly List<Graphic> m_kDrawNodeList = [];
    internal readonly List<Image> m_kClickableList = [];
    /// <summary>It must be laid out again.</summary>
    internal bool m_bDirty = true;
    internal int m_iPanelDataIdx = -1;
    /// <summary>How much room it takes around its place: left, bottom, right, top.</summary>
    internal Vector4 Extent { get; private set; }

    /// <summary>Of a template: each node has the number of its place, and all are counted.</summary>
    internal bool HasRightNumbers => m_iChildCount == m_kNodeList.Count && m_kNodeList.Index().All(static node => node.Item.m_iNodeIdx == node.Index);

    internal bool m_bFade { get; private set; }
    float m_fFadeTime, m_fFadeStartTime, m_fFadeStartValue, m_fFadeEndValue;

    // ---- its life ----

    /// <summary>A panel like this template.</summary>
    internal Panel BuildNew(int meshUIId) {
        var panel = (Panel)m_MeshUINodePoolInst.GetNode(GraphicType.Panel)!;
        panel.Copy(this);
        panel.m_iMeshUIId = meshUIId;
        (panel.m_iChildCount, panel.m_kScaleRange, panel.m_iPriority, panel.m_kPanelName) = (m_iChildCount, m_kScaleRange, m_iPriority, m_kPanelName);
        panel.TakeRecord();
        for (int i = 0; i < m_iChildCount; i++) panel.m_kNodeList.Add(panel);
        panel.BuildChildren(this, panel);
        foreach (var node in panel.m_kNodeList) if (node is Image or Text) panel.m_kDrawNodeList.Add(node);
        return panel;
    }

    void TakeRecord() {
        m_iPanelDataIdx = m_MeshUIJobManagerInst.GetFreePanelData();
        if (m_iPanelDataIdx < 0) return;
        ref var data = ref m_MeshUIJobManagerInst.GetPanelData(m_iPanelDataIdx);
        (data.m_bInScreen, data.m_iMeshUIID, data.m_iPriority) = (false, m_iMeshUIId, m_iPriority);
    }

    /// <summary>All that it has goes back to the pools.</summary>
    internal void ReleasePanel() {
        m_MeshUIJobManagerInst.ReleasePanelData(m_iPanelDataIdx);
        (m_iPanelDataIdx, m_iMeshUIId) = (-1, -1);
        for (int i = 1; i < m_kNodeList.Count; i++) {
            m_kNodeList[i].OnRelease();
            m_MeshUINodePoolInst.ReleaseNode(m_kNodeList[i]);
        }
        OnRelease();
        m_MeshUINodePoolInst.ReleaseNode(this);
    }

    public override partial void Renew();

    // ---- what scripts change ----

    public override bool SetActive(bool active) {
        if (!base.SetActive(active)) return false;
        if (!active) foreach (var node in m_kDrawNodeList) node.ReleaseDrawData();
        return true;
    }

    internal void RefreshPriority() { if (m_iPanelDataIdx >= 0) m_MeshUIJobManagerInst.GetPanelData(m_iPanelDataIdx).m_iPriority = m_iPriority; }

    public void StartFade(float start, float end, float time) {
        if (!(time > 0)) {
            MDebug.singleton.AddErrorLogF("FadeTimeInvalid {0}", time);
            return;
        }
        (m_fFadeStartValue, m_fFadeEndValue, m_fFadeTime, m_fFadeStartTime, m_bFade) = (start, end, time, (float)Time.Real, true);
    }

    internal void UpdateTransparency() {
        if (!m_bFade) return;
        float done = Math.Clamp(((float)Time.Real - m_fFadeStartTime) / m_fFadeTime, 0, 1);
        SetPanelTransparency(m_fFadeStartValue + (m_fFadeEndValue - m_fFadeStartValue) * done);
        m_bFade = done < 1;
    }

    public void SetPanelTransparency(float value) { foreach (var node in m_kNodeList) node.SetTransparency(value); }

    // ---- each frame ----

    /// <summary>Only when something has changed.</summary>
    internal void UpdateLayout() {
        if (!m_bDirty) return;
        RebuildSize();
        RebuildLayout();
        foreach (var node in m_kNodeList) node.UpdateNodePos();
        Measure();
        m_bDirty = false;
    }

    void Measure() {
        Extent = default;
        foreach (var part in m_kChilds) {
            if (!part.m_bActive) continue;
            Vector2 min = part.m_kPanelSpacePos - part.m_kPivot * part.GetSize(), max = min + part.GetSize();
            Extent = Extent == default
                ? new(min, max.X, max.Y)
                : new(Vector2.Min(min, new(Extent.X, Extent.Y)), Math.Max(max.X, Extent.Z), Math.Max(max.Y, Extent.W));
        }
    }

    // ---- taps ----

    internal bool HasClickableNode() => m_kClickableList.Count > 0;

    internal bool IsPanelInScreen(float halfWidth, float halfHeight) {
        if (!m_bActive || m_iPanelDataIdx < 0) return false;
        ref var data = ref m_MeshUIJobManagerInst.GetPanelData(m_iPanelDataIdx);
        return data.m_bInScreen && MathF.Abs(data.m_kScreenPos.X) < halfWidth && MathF.Abs(data.m_kScreenPos.Y) < halfHeight;
    }

    /// <summary>
    /// The number of the image that is tapped, from the middle of the canvas; -1: none. Smaller images than the least size count as large as that.
    /// </summary>
    internal int OnClick(float x, float y, float leastSize = 0) {
        if (!m_bActive || m_iPanelDataIdx < 0) return -1;
        var data = m_MeshUIJobManagerInst.GetPanelData(m_iPanelDataIdx);
        if (data.alpha * m_fTransparency < PlateRoom.LeastTapped) return -1;
        foreach (var image in m_kClickableList) {
            if (image.m_iDrawDataIdx < 0) continue;
            var min = data.m_kScreenPos + data.m_kScale * m_MeshUIJobManagerInst.GetDrawData(image.m_iDrawDataIdx).m_kDrawAnchorPos;
            var max = min + data.m_kScale * image.RenderSize;
            var more = Vector2.Max(default, new Vector2(leastSize) - (max - min)) / 2;
            if (x >= min.X - more.X && x <= max.X + more.X && y >= min.Y - more.Y && y <= max.Y + more.Y) return image.m_iNodeIdx;
        }
        return -1;
    }
}
