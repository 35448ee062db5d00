using System.Numerics;
using Engine;
using Engine.Maths;

namespace HUDUber;

/// <summary>A node of a panel. Its rectangle is placed by its pivot, from an anchor in its parent, both as fractions from the lower left.</summary>
public abstract partial class Graphic : IRenewed {
    internal static MeshUIJobManager m_MeshUIJobManagerInst = null!;
    internal static MeshUIManager m_MeshUIManagerInst = null!;
    internal static MeshUINodePool m_MeshUINodePoolInst = null!;

    [Stored] public Rect m_kRect;
    [Stored] public Vector2 m_kPivot, m_kAnchor;
    /// <summary>Its place among the nodes of its panel: whoever contains it comes first.</summary>
    [Stored] public int m_iNodeIdx;
    [Stored] public bool m_bActive = true;
    /// <summary>A hidden node keeps its room.</summary>
    [Stored] public bool m_bShowContent = true;

    public Graphic? m_kParent { get; internal set; }
    public string m_kNodeName { get; internal set; } = "";
    internal readonly List<Graphic> m_kChilds = [];
    internal bool m_bParentChainActive = true;

    /// <summary>In the panel: the pivot, and the corner that it is drawn from.</summary>
    public Vector2 m_kPanelSpacePos, m_kDrawAnchorPos;
    public float m_fTransparency = 1;
    /// <summary>How large the panel is drawn.</summary>
    public Vector2 m_kScale = Vector2.One;
    internal int m_iDrawDataIdx = -1;
    [Kept("it says when the last user gave it back")] internal int m_iRecycleFrame;

    /// <summary>Nodes find all others through these.</summary>
    internal static void Init() {
        m_MeshUIJobManagerInst = MeshUIJobManager.Instance;
        m_MeshUIManagerInst = MeshUIManager.Instance;
        m_MeshUINodePoolInst = MeshUINodePool.Instance;
    }

    // ---- built out of a template ----

    /// <summary>A node for a new panel that is like this one, with all below it.</summary>
    internal abstract Graphic BuildNew(Panel panel);

    internal virtual void Copy(Graphic src) {
        (m_kRect, m_iNodeIdx, m_kPivot, m_kAnchor, m_kNodeName) = (src.m_kRect, src.m_iNodeIdx, src.m_kPivot, src.m_kAnchor, src.m_kNodeName);
        m_bShowContent = src.m_bShowContent;
        m_bActive = src.m_bActive;
        m_bParentChainActive = src.m_bParentChainActive;
        m_kPanelSpacePos = default;
        m_iDrawDataIdx = -1;
    }

    private protected void BuildChildren(Graphic template, Panel panel) {
        foreach (var child in template.m_kChilds) {
            var built = child.BuildNew(panel);
            built.m_kParent = this;
            m_kChilds.Add(built);
        }
        panel.m_kNodeList[template.m_iNodeIdx] = this;
    }

    internal virtual void OnRelease() => ReleaseDrawData();

    /// <summary>As it comes out of the pool.</summary>
    public virtual partial void Renew();

    // ---- sizes and places ----

    public virtual Vector2 GetSize() => m_kRect.Size;
    public Vector2 GetUnscaledSize() => m_kRect.Size;

    /// <summary>Sizes come from below.</summary>
    internal virtual void RebuildSize() { foreach (var child in m_kChilds) if (child.m_bActive) child.RebuildSize(); }

    /// <summary>Places come from above.</summary>
    internal virtual void RebuildLayout() { foreach (var child in m_kChilds) child.RebuildLayout(); }

    /// <summary>After all nodes above it.</summary>
    internal virtual void UpdateNodePos() {
        m_kPanelSpacePos = m_kRect.Position;
        if (m_kParent is { } parent) {
            var size = parent.GetSize();
            m_kPanelSpacePos += parent.m_kPanelSpacePos + (m_kAnchor - parent.m_kPivot) * size;
        }
        m_kDrawAnchorPos = m_kPanelSpacePos - m_kPivot * GetSize();
    }

    private protected void MoveDrawAnchor(Vector2 by) {
        m_kDrawAnchorPos += by;
        if (m_iDrawDataIdx >= 0) m_MeshUIJobManagerInst.GetDrawData(m_iDrawDataIdx).m_kDrawAnchorPos = m_kDrawAnchorPos;
    }

    // ---- drawing ----

    internal virtual bool NeedDraw() => m_bActive && m_bShowContent && m_bParentChainActive;

    /// <summary>Its draw record, which it has only while there is something to see; -1 without one.</summary>
    internal int PrepareDrawData() {
        if (!NeedDraw()) ReleaseDrawData();
        else if (m_iDrawDataIdx < 0) {
            InitJobData();
            SetDrawData();
            if (m_iDrawDataIdx >= 0) m_MeshUIJobManagerInst.GetDrawData(m_iDrawDataIdx).isMark = IsMark;
        }
        return m_iDrawDataIdx;
    }

    internal void ReleaseDrawData() {
        if (m_iDrawDataIdx >= 0) m_MeshUIJobManagerInst.ReleaseDrawData(m_iDrawDataIdx);
        m_iDrawDataIdx = -1;
    }

    /// <summary>It says something by itself, such as a bar or an icon.</summary>
    private protected virtual bool IsMark => false;
    private protected virtual void InitJobData() { }
    private protected virtual void SetDrawData() { }

    /// <summary>Its own colour, without the transparency of its panel.</summary>
    private protected virtual Colour Tint => Colour.White;

    private protected void ShowColour() {
        if (m_iDrawDataIdx >= 0) m_MeshUIJobManagerInst.GetDrawData(m_iDrawDataIdx).m_kColor = Tint with { A = Tint.A * m_fTransparency };
    }

    internal void SetTransparency(float value) {
        m_fTransparency = value;
        ShowColour();
    }

    // ---- what scripts change: true when the panel must be laid out again ----

    public virtual bool SetActive(bool active) {
        if (m_bActive == active) return false;
        m_bActive = active;
        TellChain();
        return true;
    }

    /// <summary>All below it know whether it, and all above it, are switched on.</summary>
    internal void TellChain() {
        foreach (var child in m_kChilds) {
            child.m_bParentChainActive = m_bActive && m_bParentChainActive;
            child.TellChain();
        }
    }

    public virtual bool SetRectWH(int width, int height) {
        if ((int)m_kRect.Width == width && (int)m_kRect.Height == height) return false;
        (m_kRect.Width, m_kRect.Height) = (width, height);
        return true;
    }

    public bool SetRectXY(float x, float y) {
        (m_kRect.X, m_kRect.Y) = (x, y);
        return true;
    }

    public bool SetAnchor(Vector2 anchor) {
        if (m_kAnchor == anchor) return false;
        m_kAnchor = anchor;
        return true;
    }

    public bool SetPivot(Vector2 pivot) {
        if (m_kPivot == pivot) return false;
        m_kPivot = pivot;
        return true;
    }

    public void SetContentShowState(bool isShown) => m_bShowContent = isShown;
    public virtual bool SetText(string? text) => false;
    public virtual bool SetFontSize(int size) => false;
    public virtual bool ChangeLayout(int type) => false;
    public virtual void SetColor(Colour colour) { }
    public virtual void SetImage(Engine.Graphics.Sprite sprite, string name) { }
    public virtual void PlayMeshUIAnim(string name) { }
    public virtual void StopMeshUIAnim(bool force) { }
}
