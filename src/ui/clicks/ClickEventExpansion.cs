using Engine.UI;

namespace Client.UI;

/// <summary>Hears of the left button only, and takes over a press that slides onto it.</summary>
public sealed class ClickEventExpansion : ClickEvent {
    /// <inheritdoc/>
    public override void OnPointerEnter(PointerEvent e) {
        if (e.Button != PointerButton.Left) return;
        if (e.CanClick && e.Pressed != SceneObject) {   // a press goes on, wherever it began
            if (e.Pressed is { } before) Pointer.Send(before, PointerEventKind.Up, e);          // nobody else would tell it
            e.Pressed = e.RawPressed = SceneObject;
            TakeOver(e);
        }
        base.OnPointerEnter(e);
    }

    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) {
        if (e.Button != PointerButton.Left) return;
        e.Pressed = e.RawPressed = SceneObject;
        base.OnPointerDown(e);
    }

    /// <inheritdoc/>
    public override void OnPointerUp(PointerEvent e) { if (e.Button == PointerButton.Left) base.OnPointerUp(e); }
}
