using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Controls below a dragged item that were told of the pointer over it. They hear that it has gone, too, which nobody else would tell them.</summary>
sealed class PassedHover {
    static readonly List<PointerHit> hits = [];

    readonly List<SceneObject> entered = [];

    /// <summary>Gives the pointer to what lies under it, but for the item.</summary>
    public void Enter(PointerEvent e, SceneObject item) {
        Leave(e.Position);
        Draggable.PassEvent(e, PointerEventKind.Enter, item, entered);
    }

    /// <summary>The pointer is here now.</summary>
    public void Follow(Vector2 at) {
        if (entered.Count == 0) return;
        Pointer.Cast(at, hits);
        for (int i = entered.Count - 1; i >= 0; i--) if (!IsUnder(entered[i])) Leave(i, at);
    }

    /// <summary>The drag is over.</summary>
    public void Leave(Vector2 at) { for (int i = entered.Count - 1; i >= 0; i--) Leave(i, at); }

    void Leave(int i, Vector2 at) {
        if (i >= entered.Count) return;                 // who hears of it may end the drag
        var left = entered[i];
        entered.RemoveAt(i);
        if (left.Alive()) Pointer.Send(left, PointerEventKind.Exit, new() { Position = at, Entered = left });
    }

    static bool IsUnder(SceneObject control) {
        foreach (var hit in hits)
            for (var at = hit.Target.Alive() ? hit.Target.Transform : null; at != null; at = at.Parent) if (at.SceneObject == control) return true;
        return false;
    }
}
