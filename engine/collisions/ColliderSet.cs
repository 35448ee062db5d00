/*
 * Keeps colliders in a dense list and their low and high corners in a parallel array, with a
 * collider's Slot as its index in both. Follow recomputes the boxes of moved transforms, so it has
 * to run for Boxes to be current.
 */
namespace Engine.Collisions;

/// <summary>The colliders that take part, with their boxes side by side in memory.</summary>
static class ColliderSet {
    static readonly List<Collider> all = [];
    static readonly List<Transform> moved = [];
    static (Vector3 Low, Vector3 High)[] boxes = [];

    public static int Count => all.Count;
    public static Collider At(int index) => all[index];
    public static ReadOnlySpan<(Vector3 Low, Vector3 High)> Boxes => boxes.AsSpan(0, all.Count);

    public static void Add(Collider collider) {
        collider.Slot = all.Count;
        all.Add(collider);
        // Grows from 0 to 64, then 128, so it can be longer than the list; Boxes cuts off the
        // rest.
        if (boxes.Length < all.Count) Array.Resize(ref boxes, Math.Max(64, boxes.Length * 2));
        collider.Transform.Watch();
        Refresh(collider);
    }

    public static void Remove(Collider collider) {
        if (collider.Slot < 0) return;
        // The last one fills the gap: taking out slot 1 of 4 moves slot 3 there.
        int last = all.Count - 1;
        (all[collider.Slot], boxes[collider.Slot]) = (all[last], boxes[last]);
        all[collider.Slot].Slot = collider.Slot;
        all.RemoveAt(last);
        // Only after the swap, which writes this slot again when the collider is itself the last
        // one.
        collider.Slot = -1;
    }

    public static void Refresh(Collider collider) {
        if (collider.Slot < 0) return;
        var box = collider.Bounds;
        boxes[collider.Slot] = (box.Centre - box.Extents, box.Centre + box.Extents);
    }

    /// <summary>Takes over what has moved since the last query; one comparison when nothing was written.</summary>
    public static void Follow() {
        Transform.TakeMoved(moved);
        foreach (var transform in moved)
            foreach (var component in transform.SceneObject.Components) if (component is Collider collider) Refresh(collider);
    }

    public static void Forget() { all.Clear(); moved.Clear(); }
}
