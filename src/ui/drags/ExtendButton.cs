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
    bool isPointerDown;

    Canvas? Own => _graphicRaycaster.Alive() ? _graphicRaycaster : _graphicRaycaster = SceneObject.GetAbove<Canvas>();

    protected override void OnEnabled() {
        base.OnEnabled();
        _graphicRaycaster = null;
        Pointer.Progress += Watch;
    }

    protected override void OnDisabled() {
        base.OnDisabled();
        Pointer.Progress -= Watch;
        isPointerDown = false;
    }

    protected override void OnParentChanged() {
        base.OnParentChanged();
        _graphicRaycaster = null;
    }

    void Watch(PointerProgress now) {
        if (!now.Pressed && !isPointerDown || Own is not { } own) return;
        if (now.Event.Hit.Canvas is { } met && met.Alive() && (met == own || met.Leader()!.SortingOrder > own.Leader()!.SortingOrder)) return;
        if (now.Pressed) isPointerDown = true;
        else if (Pointer.HasMoved(now.Event)) {
            isPointerDown = false;
            onBeginDrag.Tell(this);
            Clicked.Raise();
        } else if (now.Released) {
            isPointerDown = false;
            Clicked.Raise();
        }
    }
}
