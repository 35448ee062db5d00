using Engine.Scenes;
using Jitter2;
using Jitter2.Collision;

namespace Engine.Collisions;

/// <summary>All colliders that take part, in one tree of boxes. It is brought up to date before every use.</summary>
static class Colliders {
    const float Farthest = 1e7f;                        // beyond it, numbers no longer tell places apart

    static readonly List<Transform> moved = [];
    static readonly List<Collider> below = [];

    public static World World { get; private set; } = null!;
    public static DynamicTree Tree => World.DynamicTree;

    /// <summary>How many triggers take part.</summary>
    public static int TriggerCount { get; private set; }

    public static void Start() {
        // Whatever touches is told of it in every step; fewer iterations would not carry ten boxes.
        World = new() { AllowDeactivation = false, SolverIterations = (12, 4) };
        World.BroadPhaseFilter = new ContactFinder(World);
        Tree.Filter = static (a, b) => ((Proxy)a).Carrier != ((Proxy)b).Carrier && !((Proxy)a).Collider.IsTrigger && !((Proxy)b).Collider.IsTrigger;
    }

    public static void Stop() {
        Transform.TakeMoved(moved);
        moved.Clear();
        ColliderTrees.Clear();
        World.Dispose();
    }

    public static void Add(Proxy proxy) {
        (proxy.IsIn, proxy.Carrier) = (true, Carrier.Above(proxy.Collider.Transform));
        if (proxy.Id == 0) proxy.Id = World.RequestId();
        if (proxy.Collider.IsTrigger) TriggerCount++;
        proxy.Carrier?.Parts.Add(proxy);
        proxy.Collider.Transform.Watch();
        Refresh(proxy);
    }

    public static void Remove(Proxy proxy) {
        if (!proxy.IsIn) return;
        if (proxy.IsInTree) ColliderTrees.Remove(proxy);
        if (proxy.Collider.IsTrigger) TriggerCount--;
        proxy.Carrier?.Parts.Remove(proxy);
        proxy.Collider.Transform.Unwatch();
        (proxy.IsIn, proxy.Carrier) = (false, null);
    }

    /// <summary>Takes over where a collider is now.</summary>
    public static void Refresh(Proxy proxy) {
        proxy.HasMoved = true;
        var shape = proxy.Collider.ShapeNow();
        var box = shape.Bounds;
        if (proxy.Carrier != null) box.Grow(2 * ContactFinder.Skin);
        Place(proxy, shape, box);
    }

    /// <summary>Puts a collider somewhere, with a box that may have room for more.</summary>
    public static void Place(Proxy proxy, in Shape shape, Bounds box) {
        proxy.Shape = shape;
        var away = Vector3.Abs(box.Centre) + box.Extents;
        bool isSomewhere = away.X < Farthest && away.Y < Farthest && away.Z < Farthest;
        if (isSomewhere) ColliderTrees.Put(proxy, box); else if (proxy.IsInTree) ColliderTrees.Remove(proxy);
        if (!isSomewhere && !proxy.IsLost) Log.Warning($"\"{proxy.Collider.Transform.Path}\" lies too far away to be met", proxy.Collider);
        proxy.IsLost = !isSomewhere;
    }

    /// <summary>Takes over what has moved since the last call.</summary>
    public static void Follow() {
        Transform.TakeMoved(moved);
        if (Carrier.All.Count > 0)
            foreach (var transform in moved)
                foreach (var component in transform.SceneObject.Components) if (component is RigidBody { Carrier: { } carrier }) carrier.FollowTransform();
        foreach (var transform in moved)
            foreach (var component in transform.SceneObject.Components)
                if (component is Collider { Proxy.IsIn: true } collider && !ChangesHands(collider)) Refresh(collider.Proxy);
        ColliderTrees.PutInOrder();
    }

    /// <summary>A body came or went: the colliders from there down may belong to another one now.</summary>
    public static void Share(SceneObject from) {
        foreach (var collider in from.GetAllBelow(includeInactive: true, below)) if (collider.Proxy.IsIn) ChangesHands(collider);
        below.Clear();
    }

    static bool ChangesHands(Collider collider) {
        if (Carrier.Above(collider.Transform) == collider.Proxy.Carrier) return false;
        Remove(collider.Proxy);
        Add(collider.Proxy);
        return true;
    }
}
