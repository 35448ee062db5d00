using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Small controls take fingers that miss them by a little, as far as their neighbours leave room.</summary>
static class FingerReach {
    const float Wide = 3;                               // fingers: what is larger both ways is a surface, such as a map, and leaves its edges to controls on it

    static readonly PointerEvent probe = new();
    static readonly List<(float Away, Vector2 Point, SceneObject Control)> near = [];
    static readonly List<PointerHit> there = [];

    /// <summary>The control that a finger means which lies on none; none when there is none near, or when it lies on one.</summary>
    public static PointerHit? Find(Vector2 finger, List<PointerHit> hits) {
        if (hits.Count > 0 && ControlAt(hits[0].Target) != null) return null;
        near.Clear();
        foreach (var canvas in CanvasStack.FrontToBack()) Collect(canvas, finger);
        near.Sort(static (a, b) => a.Away.CompareTo(b.Away));
        foreach (var (_, point, control) in near) {     // where it is nearest it must be seen, and not lie below something else
            there.Clear();
            PointerRay.Cast(point, there);
            if (there.Count > 0 && ControlAt(there[0].Target) == control) return there[0];
        }
        return null;
    }

    static void Collect(Canvas canvas, Vector2 finger) {
        if (canvas.Root.RayCamera != null) return;
        canvas.Content.FollowTree();
        foreach (ref readonly var item in canvas.Content.Items) {
            if (item.Child is { } child) {
                if (child.EnabledInTree) Collect(child, finger);
                continue;
            }
            if (item.Graphic is not { PointerTarget: true, EnabledInTree: true } graphic || Nearest(graphic.Rect, finger) is not { } point) continue;
            if (ControlAt(graphic.SceneObject) is { } control && control.Get<Selectable>() is not { CanInteract: false })
                near.Add((Vector2.DistanceSquared(point, finger), point, control));
        }
    }

    /// <summary>The point of a rectangle that is nearest to a finger; none when the finger is too far from it.</summary>
    static Vector2? Nearest(UIRect rect, Vector2 finger) {
        if (rect.FromScreen(finger, null) is not { } at) return null;
        var area = rect.Area;
        var scale = new Vector2(rect.WorldScale.X, rect.WorldScale.Y);
        var inside = Vector2.Clamp(at, area.Position + Vector2.One, Vector2.Max(area.Position + Vector2.One, area.Position + area.Size - Vector2.One));
        var (missed, reach) = (Vector2.Abs(at - inside) * scale, Vector2.Max(default, new Vector2(Pointer.FingerSize) - area.Size * scale) / 2);
        if (missed.X > reach.X + 1 || missed.Y > reach.Y + 1) return null;
        var place = rect.ToWorld(new(inside, 0));
        return new(place.X, place.Y);
    }

    static SceneObject? ControlAt(SceneObject? target) {
        var taker = PointerSending.FindUp(target, PointerEventKind.Down, probe) ?? PointerSending.FindUp(target, PointerEventKind.Click, probe);
        if (taker?.Transform is not UIRect rect) return null;
        var size = rect.Size * new Vector2(rect.WorldScale.X, rect.WorldScale.Y);
        return Math.Min(size.X, size.Y) > Wide * Pointer.FingerSize ? null : taker;
    }
}
