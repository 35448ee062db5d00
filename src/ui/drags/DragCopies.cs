using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>What copies that hang on a pointer have in common.</summary>
static class DragCopies {
    const int OverOthers = 31000;                       // also over lists that are open

    /// <summary>A copy that isn't seen yet, under the press or on the button, and the canvas that it floats on.</summary>
    public static (SceneObject Copy, Canvas? On) Make(SceneObject original, Button button, PointerEvent press, bool isUnderPress) {
        var (panel, root) = (button.TargetGraphic?.SceneObject.GetAbove<Canvas>(), UIDragButton.dragCanvas);
        bool hasRoot = root.Alive() && root.EnabledInTree;
        var canvas = hasRoot ? root : panel?.Root;
        var copy = original.Copy(canvas?.Transform ?? button.Transform.Parent, startInactive: true);
        var (rect, from) = ((UIRect)copy.Transform, (UIRect)original.Transform);
        // The original may be stretched over its place, or held by a corner of it.
        rect.SetAnchors(new(0.5f), new(0.5f));
        rect.SizeDelta = from.Size;
        if (canvas != null) rect.LocalScale = from.WorldScale / canvas.Transform.WorldScale;
        if (!isUnderPress || button.TargetGraphic == null) rect.AnchoredPosition = ((UIRect)button.Transform).AnchoredPosition;
        else if (canvas?.Transform is UIRect room && room.FromScreen(press.Position, canvas.Eye()) is { } at) {
            (rect.Pivot, rect.AnchoredPosition) = (new(0.5f), at);
        }
        if (!hasRoot) Lift(copy, panel);
        Quieten(copy);
        MakeTarget(copy);
        return (copy, canvas);
    }

    /// <summary>Puts it over all panels, however high the one lies that it comes from.</summary>
    public static void Lift(SceneObject thing, Canvas? from) {
        if (from.Leader() is not { } panel) return;
        var canvas = thing.Get<Canvas>() ?? thing.Add<Canvas>();
        (canvas.OwnOrder, canvas.SortingLayer, canvas.SortingOrder) = (true, panel.SortingLayer, Math.Max(OverOthers, panel.SortingOrder + 1));
    }

    // It no longer answers to a pointer over it. Before it is seen, so that its controls keep their looks.
    static void Quieten(SceneObject copy) {
        foreach (var part in copy.GetAllBelow<IPointerHover>(includeInactive: true)) ((Component)part).Enabled = false;
    }

    // Pointers meet it, also when there is nothing to see.
    static void MakeTarget(SceneObject copy) => (copy.Get<Graphic>() ?? copy.Add<UIEmpty>()).PointerTarget = true;

    /// <summary>From now on a press drags the copy, and nothing else any more.</summary>
    public static void HandOver(PointerEvent press, SceneObject copy) {
        if (press.IsDragging && press.DragTarget.Alive()) Pointer.Send(press.DragTarget, PointerEventKind.EndDrag, press);
        (press.Pressed, press.RawPressed, press.DragTarget, press.IsDragging, press.CanClick, press.IgnoresThreshold) = (copy, copy, copy, false, false, true);
    }
}
