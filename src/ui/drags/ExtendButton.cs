using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Is also clicked by a press anywhere outside of its canvas, unless that is on something in front of it: for panels that close when one taps beside them.
/// </summary>
public partial class ExtendButton : Button {
    /// <summary>A press outside has become a drag; the click follows.</summary>
    public Action? onBeginDrag;

    /// <summary>For the template; the button doesn't read it.</summary>
    [Stored] public SceneObject? m_DragDisableObj;

    Canvas? _graphicRaycaster;
    PointerEvent? press;                                // that has begun outside

    Canvas? Own => _graphicRaycaster.Alive() ? _graphicRaycaster : _graphicRaycaster = SceneObject.GetAbove<Canvas>();

    protected override void OnEnabled() {
        base.OnEnabled();
        _graphicRaycaster = null;
        Pointer.Progress += Watch;
    }

    protected override void OnDisabled() {
        base.OnDisabled();
        Pointer.Progress -= Watch;
        press = null;
    }

    protected override void OnParentChanged() {
        base.OnParentChanged();
        _graphicRaycaster = null;
    }

    void Watch(PointerProgress now) {
        var e = now.Event;
        if (!now.Pressed && e != press || Own is not { } own) return;
        bool isOutside = !e.Hit.Canvas.Alive() || e.Hit.Canvas != own && e.Hit.Canvas.Leader()!.SortingOrder <= own.Leader()!.SortingOrder;
        if (now.Pressed && isOutside) press = e;
        bool isDrag = isOutside && Pointer.HasMoved(e);
        if (e != press || !now.Released && !isDrag) return;
        press = null;
        if (isDrag) onBeginDrag.Tell(this);
        if (isOutside) Clicked.Raise();
    }
}
