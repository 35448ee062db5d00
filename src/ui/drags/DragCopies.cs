using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>What copies that hang on a pointer have in common.</summary>
static class DragCopies {
    /// <summary>It no longer answers to a pointer over it. Called before it is seen, so that its controls keep their looks.</summary>
    public static void Quieten(SceneObject copy) {
        foreach (var part in copy.GetAllBelow<IPointerHover>(includeInactive: true)) ((Component)part).Enabled = false;
    }

    /// <summary>The original may be stretched over its place, or held by a corner of it. The copy is as large, and held by the middle of the canvas.</summary>
    public static void Free(UIRect copy, UIRect original) {
        copy.SetAnchors(new(0.5f), new(0.5f));
        copy.SizeDelta = original.Size;
    }

    /// <summary>Pointers meet it, also when there is nothing to see.</summary>
    public static void MakeTarget(SceneObject copy) => (copy.Get<Graphic>() ?? copy.Add<UIEmpty>()).PointerTarget = true;

    /// <summary>From now on a press drags the copy, and nothing else any more.</summary>
    public static void HandOver(PointerEvent press, SceneObject copy) {
        if (press.IsDragging && press.DragTarget.Alive()) Pointer.Send(press.DragTarget, PointerEventKind.EndDrag, press);
        (press.Pressed, press.RawPressed, press.DragTarget, press.IsDragging, press.CanClick, press.IgnoresThreshold) = (copy, copy, copy, false, false, true);
    }
}
