using System.Numerics;
using Engine;
using Engine.UI;

namespace Client.Hud;

/// <summary>Elements of the interface that one must be able to read, as boxes of the canvas: what hovers over the world stays out of them.</summary>
sealed class KeptPlaces {
    const float Gap = 6, Habit = 24;                     // units: between two boxes, and that another side must be nearer

    static readonly List<Vector4> nobody = [];

    readonly List<UIRect> elements = [];
    readonly List<Vector4> boxes = [], around = [];
    readonly Vector3[] corners = new Vector3[4];
    Vector2 canvas;

    public bool IsEmpty => boxes.Count == 0;

    public void Add(UIRect element) { if (!elements.Contains(element)) elements.Add(element); }

    public void Clear() => elements.Clear();

    /// <summary>Finds where they are now; hidden ones take no room.</summary>
    public void Update(Vector2 canvas) {
        this.canvas = canvas;
        elements.RemoveAll(static one => !one.Alive());
        boxes.Clear();
        Vector2 beside = Pointer.FingerSize / 4 * Unit;      // so that no finger hits a sign instead of a button
        foreach (var one in elements)
            if (one.SceneObject.ActiveInTree) boxes.Add(BoxOf(one) + (IsTapped(one) ? new(-beside, beside.X, beside.Y) : default(Vector4)));
    }

    static bool IsTapped(UIRect element) => element.SceneObject.Get<Graphic>() is { PointerTarget: true };

    Vector2 Unit => canvas / new Vector2(Math.Max(Screen.Width, 1), Math.Max(Screen.Height, 1));

    Vector4 BoxOf(UIRect element) {
        element.GetCorners(corners);
        Vector2 min = corners[0].AsVector2() * Unit - canvas / 2, max = corners[2].AsVector2() * Unit - canvas / 2;
        return new(min, max.X, max.Y);
    }

    /// <summary>
    /// The shortest move that brings a box off the elements, and off these people or at least their faces if it can be, and leaves it on the canvas;
    /// none when there is no room. It changes to another side only for good reason.
    /// </summary>
    public Vector2 WayOut(Vector4 box, Vector2 half, Vector2 before, List<Vector4> people, List<Vector4> faces) =>
        Find(box, half, before, people) ?? Find(box, half, before, faces) ?? Find(box, half, before, nobody) ?? default;

    Vector2? Find(Vector4 box, Vector2 half, Vector2 before, List<Vector4> others) {
        around.Clear();
        around.AddRange(boxes);
        around.AddRange(others);
        return Find(box, half, before);
    }

    /// <summary>The same for an element that may be one of them, in pixels, and only off those that one taps: else it would flee from the pointer.</summary>
    public Vector2 WayOut(UIRect element, Vector2 before) {
        if (canvas == default) return default;
        around.Clear();
        foreach (var one in elements)
            if (one != element && one.Alive() && one.SceneObject.ActiveInTree && IsTapped(one)) around.Add(BoxOf(one));
        return (Find(BoxOf(element), canvas / 2, before * Unit) ?? default) / Unit;
    }

    Vector2? Find(Vector4 box, Vector2 half, Vector2 before) {
        if (!Meet(before == default ? box : box + new Vector4(-Gap, -Gap, Gap, Gap), around)) return default(Vector2);
        var (best, least) = (default(Vector2?), float.MaxValue);
        for (int x = -1; x < 2 * around.Count; x++)
            for (int y = x < 0 ? 0 : -1; y < 2 * around.Count; y++) {
                var way = new Vector2(
                    x < 0 ? 0 : x % 2 == 0 ? around[x / 2].Z - box.X + Gap : around[x / 2].X - box.Z - Gap,
                    y < 0 ? 0 : y % 2 == 0 ? around[y / 2].W - box.Y + Gap : around[y / 2].Y - box.W - Gap);
                float counts = way.Length() + Math.Min((way - before).Length() / 2, Habit);
                var moved = box + new Vector4(way, way.X, way.Y);
                if (counts >= least || moved.X < -half.X || moved.Y < -half.Y || moved.Z > half.X || moved.W > half.Y || Meet(moved, around)) continue;
                (best, least) = (way, counts);
            }
        return best;
    }

    /// <summary>Whether something of this size, from the middle of the canvas, would lie under one.</summary>
    public bool Meet(Vector4 box) => Meet(box, boxes);

    static bool Meet(Vector4 box, List<Vector4> others) {
        foreach (var other in others) if (Meet(box, other)) return true;
        return false;
    }

    public static bool Meet(Vector4 a, Vector4 b) => a.X < b.Z && b.X < a.Z && a.Y < b.W && b.Y < a.W;

    /// <summary>Whether they do now, or will while the second one goes this way past the first.</summary>
    public static bool Meet(Vector4 a, Vector4 b, Vector2 way) {
        var (enter, leave) = (0f, 1f);
        return Pass(a.X - b.Z, a.Z - b.X, way.X) && Pass(a.Y - b.W, a.W - b.Y, way.Y);

        // Along one axis they meet while the way gone lies between these two.
        bool Pass(float from, float to, float way) {
            if (way == 0) return from < 0 && to > 0;
            var (first, last) = way > 0 ? (from / way, to / way) : (to / way, from / way);
            (enter, leave) = (Math.Max(enter, first), Math.Min(leave, last));
            return enter < leave;
        }
    }
}
