using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>The place to drop something on that a pointer is over: it hears when the pointer comes and goes.</summary>
struct DropTargets {
    UIDragTrigger? entered;
    List<PointerHit>? found;

    /// <summary>An event of nobody, where the mouse is.</summary>
    public static PointerEvent EventAtMouse(SceneObject? over = null) => new() { Position = Input.MousePosition, Entered = over };

    /// <summary>Looks what lies behind the dragged object now: under this pointer, or the one whose turn it is.</summary>
    public void Follow(SceneObject dragged, PointerEvent? pointer = null) {
        var now = Behind(dragged, pointer == null ? Pointer.Hits : found = Pointer.Cast(pointer.Position, found));
        if (now == entered) return;
        var e = EventAtMouse(now?.SceneObject);
        Leave(e);
        if (!dragged.Alive()) return;                   // whoever heard of it has ended the drag
        entered = now;
        now?.OnPointerEnter(e);
    }

    /// <summary>Nothing is over it any more.</summary>
    public void Leave(PointerEvent? e) {
        var left = entered;
        entered = null;
        if (left.Alive()) left.OnPointerExit(e);
    }

    static UIDragTrigger? Behind(SceneObject dragged, IReadOnlyList<PointerHit> hits) {
        bool isMet = false;
        for (int i = 0; i < hits.Count; i++) {
            if (hits[i].Target is not { } hit || !hit.Alive()) continue;
            if (IsIn(hit, dragged)) isMet = true;
            else if (isMet && hit.GetAbove<UIDragTrigger>() is { } behind) return behind;
        }
        return !isMet && hits.Count > 0 && hits[0].Target is { } first && first.Alive() ? first.GetAbove<UIDragTrigger>() : null;
    }

    static bool IsIn(SceneObject one, SceneObject whole) {
        for (Transform? at = one.Transform; at != null; at = at.Parent) if (at.SceneObject == whole) return true;
        return false;
    }
}
