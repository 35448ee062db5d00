using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A window that a player moves, resizes and raises. It has a canvas of its own, whose order the <see cref="UIWindowManager"/> sets.</summary>
public partial class UIWindow : Component, IRenewed {
    /// <summary>Moves it.</summary>
    [Stored] public UIWindowDragger? m_kDragger;
    /// <summary>Resizes it.</summary>
    [Stored] public UIWindowStretch? m_kStretch;
    /// <summary>Shows whether another window is bound to it.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kGraphicSwitch;
    /// <summary>The states for that: none is bound, or one is.</summary>
    [Stored] public int m_iCommonIndex, m_iBindIndex = 1;
    /// <summary>Other windows are bound to it by this name.</summary>
    [Stored] public string? m_kUIName;

    Canvas? canvas;
    string m_kParentName = "", m_kChildName = "";

    void IRenewed.Renew() => m_kParentName = m_kChildName = "";

    /// <summary>Other windows are bound to it by this name.</summary>
    public string? kUIName { get => m_kUIName; set => m_kUIName = value; }
    /// <summary>The window that rises below it; empty for none.</summary>
    public string kParentName => m_kParentName;
    /// <summary>The window that rises above it; empty for none.</summary>
    public string kChildName => m_kChildName;

    /// <summary>Its place among all canvases: higher ones lie in front.</summary>
    public int iLayer {
        get => canvas?.SortingOrder ?? 0;
        set {
            if (canvas == null || canvas.SortingOrder == value) return;
            canvas.SortingOrder = value;
            if (SceneObject.Alive()) UI_Comm_OrderControl.UpdateAllChildUIOrderControl(SceneObject);       // what isn't drawn by a canvas comes along
        }
    }

    /// <summary>Where its middle is, as a fraction of the screen.</summary>
    public float iPosX => m_kDragger.Alive() ? m_kDragger.kPos.X : 0.5f;
    /// <summary>Where its middle is, as a fraction of the screen, from below.</summary>
    public float iPosY => m_kDragger.Alive() ? m_kDragger.kPos.Y : 0.5f;
    /// <summary>Where it is at first.</summary>
    public float iInitPosX => m_kDragger.Alive() ? m_kDragger.m_kInitPos.X : 0.5f;
    /// <summary>Where it is at first, from below.</summary>
    public float iInitPosY => m_kDragger.Alive() ? m_kDragger.m_kInitPos.Y : 0.5f;
    /// <summary>In units, rounded up.</summary>
    public int iWidth => m_kStretch.Alive() ? (int)m_kStretch.kSize.X : 0;
    /// <summary>In units, rounded up.</summary>
    public int iHeight => m_kStretch.Alive() ? (int)m_kStretch.kSize.Y : 0;
    /// <summary>How wide it is at first.</summary>
    public int iInitWidth => m_kStretch.Alive() ? (int)m_kStretch.m_kInitSize.X : 0;
    /// <summary>How high it is at first.</summary>
    public int iInitHeight => m_kStretch.Alive() ? (int)m_kStretch.m_kInitSize.Y : 0;

    /// <summary>It is seen from now on, in front of all others.</summary>
    public void OnShow() => UIWindowManager.Instance.RegisterWindow(this);
    /// <summary>It is gone: those in front of it move up.</summary>
    public void OnHide() => UIWindowManager.Instance.UnregisterWindow(this);

    /// <summary>Back to where it was at first.</summary>
    public void ResetInitPos() { if (m_kDragger.Alive()) m_kDragger.ResetPos(); }
    /// <summary>Moves its middle, in fractions of the screen.</summary>
    public void SetInitPos(float x, float y) { if (m_kDragger.Alive()) m_kDragger.UpdatePos(x, y); }
    /// <summary>As large as it was at first.</summary>
    public void ResetInitSize() { if (m_kStretch.Alive()) m_kStretch.ResetSize(); }
    /// <summary>Resizes it, within its limits.</summary>
    public void SetInitSize(float width, float height) { if (m_kStretch.Alive()) m_kStretch.UpdateSize(width, height); }

    /// <summary>Another window comes up with it, right below.</summary>
    public void SetBindParent(string kUIName) => m_kParentName = kUIName ?? "";
    /// <summary>It stands alone again.</summary>
    public void SetUnBindParent() => m_kParentName = "";

    /// <summary>Another window comes up with it, right in front. Until that ends it can't be dragged.</summary>
    public void SetBindChildren(string kUIName) => Bind(kUIName ?? "", isFree: false);
    /// <summary>It can be dragged again.</summary>
    public void SetUnBindChildren() => Bind("", isFree: true);

    void Bind(string child, bool isFree) {
        m_kChildName = child;
        if (m_kDragger.Alive()) m_kDragger.SetCanDrag(isFree);
        if (m_kGraphicSwitch.Alive()) m_kGraphicSwitch.GraphicSwitch(isFree ? m_iCommonIndex : m_iBindIndex);
    }

    /// <summary>A press anywhere in it, also on a canvas inside, raises it.</summary>
    internal void OnPointerProgress(PointerProgress now) {
        if (now.Pressed && now.Event.Hit is { Canvas: not null, Target: { } target }
            && target.Alive() && target.GetAbove<UIWindow>() == this) UIWindowManager.Instance.SetTopLayer(this);
    }

    /// <summary>Also for windows that scripts show before their object is active.</summary>
    internal void FindCanvas() { if (!canvas.Alive()) canvas = SceneObject.Get<Canvas>(); }

    protected override void OnCreated() => FindCanvas();

    protected override void OnDestroyed() => OnHide();
}
