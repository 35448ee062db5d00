using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Keeps something with an order of its own, such as an effect or a canvas inside, with the panel that it belongs to. Its authored order
/// says how far it lies before or behind the panel: 103 is 3 in front of it.
/// </summary>
public sealed partial class UI_Comm_OrderControl : Component, IRenewed {
    /// <summary>The authored order that means: as the panel.</summary>
    [Stored] public int m_iInitOrder = 100;
    /// <summary>How far in front of the panel a sprite mask without a range counts.</summary>
    [Stored] public int m_iMaxOrder = 99;
    /// <summary>It follows the canvas that is marked with <see cref="UI_Comm_TopCanvasOrder"/>.</summary>
    [Stored] public bool b_IsContentTop;

    // Stored, since a copy of something placed has its present order, not the authored one.
    [Stored] int m_iDefaultorder = -1, m_Defaultorder_sub = -1;
    [Stored] bool isOrderKnown, isSubOrderKnown;

    /// <summary>Places everything of that kind from an object down anew.</summary>
    public static void UpdateAllChildUIOrderControl(SceneObject? kParent) {
        if (kParent.Alive()) foreach (var one in kParent.GetAllBelow<UI_Comm_OrderControl>()) one.SetOrder();
    }

    /// <summary>The canvas that a node belongs to, without those that are passed over.</summary>
    public static Canvas? GetParentCanvas(SceneObject? kGo) {
        var canvas = kGo.Alive() ? kGo.GetAbove<Canvas>(true) : null;
        while (canvas != null && canvas.SceneObject.Get<UI_Comm_OrderIgnore>() != null) canvas = canvas.Transform.Parent?.SceneObject.GetAbove<Canvas>(true);
        return canvas;
    }

    /// <summary>The marked canvas; none when nothing above is marked.</summary>
    public Canvas? _getTopCanvas() => SceneObject.GetAbove<UI_Comm_TopCanvasOrder>(true)?.SceneObject.Get<Canvas>();

    /// <summary>Remembers the authored order, the first time only.</summary>
    public void _setDefaultOrder(int order) { if (!isOrderKnown) (m_iDefaultorder, isOrderKnown) = (order, true); }
    /// <summary>Remembers the authored back end of a sprite mask, the first time only.</summary>
    public void _setDefaultSubOrder(int order) { if (!isSubOrderKnown) (m_Defaultorder_sub, isSubOrderKnown) = (order, true); }

    /// <summary>Takes its place beside the panel.</summary>
    public void SetOrder() {
        if (Transform.Parent is not { } parent) return;
        var panel = (b_IsContentTop ? _getTopCanvas() : GetParentCanvas(parent.SceneObject)).Leader();
        if (panel == null) return;
        int layer = panel.SortingLayer, start = panel.SortingOrder - m_iInitOrder;
        if (SceneObject.Get<Canvas>() is { } canvas) {
            _setDefaultOrder(canvas.SortingOrder);
            (canvas.OwnOrder, canvas.SortingLayer, canvas.SortingOrder) = (true, layer, start + m_iDefaultorder);
        } else if (SceneObject.Get<SpriteMask>() is { } mask) {
            _setDefaultOrder(mask.HasRange ? mask.FrontOrder : m_iInitOrder + m_iMaxOrder);
            _setDefaultSubOrder(mask.HasRange ? mask.BackOrder : m_iInitOrder);
            (mask.HasRange, mask.FrontLayer, mask.BackLayer) = (true, layer, layer);
            (mask.FrontOrder, mask.BackOrder) = (start + m_iDefaultorder, start + m_Defaultorder_sub);
        } else if (SceneObject.Get<SortingGroup>() is { } group) {
            _setDefaultOrder(group.SortingOrder);
            (group.SortingLayer, group.SortingOrder) = (layer, start + m_iDefaultorder);
        } else if (SceneObject.Get<Renderer>() is { } renderer) {
            _setDefaultOrder(renderer.SortingOrder);
            (renderer.SortingLayer, renderer.SortingOrder) = (layer, start + m_iDefaultorder);
        }
    }

    bool hasStarted;

    protected override void OnStart() {
        hasStarted = true;
        SetOrder();
    }

    // The panel may have been raised meanwhile.
    protected override void OnEnabled() { if (hasStarted) SetOrder(); }

    // Its next user puts it on a panel only after it was woken.
    void IRenewed.Renew() {
        hasStarted = false;
        StartAgain();
    }
}
