using Engine.Scenes;
using Jitter2;
using Jitter2.Collision;

namespace Engine.Collisions;

/// <summary>All colliders that take part, in one tree of boxes. It is brought up to date before every use.</summary>
static class Colliders {
    const float Farthest = 1e7f;                        // beyond it, numbers no longer tell places apart

    // A pool may park thousands in one place, and the tree would compare each with all others: those in the same box share a leaf.
    static readonly Proxy?[] byBox = new Proxy?[1024];  // the last one that came to such a box, or to another with the same number

    static readonly List<Transform> moved = [];
    static readonly List<Collider> below = [];

    static int added;                                   // since the tree was put in order

    public static World World { get; private set; } = null!;
    public static DynamicTree Tree => World.DynamicTree;

    /// <summary>How many triggers take part.</summary>
    public static int TriggerCount { get; private set; }

    public static void Start() {
        World = new() { AllowDeactivation = false };    // whatever touches is told of it in every step
        World.BroadPhaseFilter = new ContactFinder(World);
        Tree.Filter = static (a, b) => ((Proxy)a).Carrier != ((Proxy)b).Carrier && !((Proxy)a).Collider.IsTrigger && !((Proxy)b).Collider.IsTrigger;
    }

    public static void Stop() {
        Transform.TakeMoved(moved);
        moved.Clear();
        Array.Clear(byBox);
        added = 0;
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
        if (proxy.IsInTree) TakeOut(proxy);
        if (proxy.Collider.IsTrigger) TriggerCount--;
        proxy.Carrier?.Parts.Remove(proxy);
        proxy.Collider.Transform.Unwatch();
        (proxy.IsIn, proxy.IsInTree, proxy.Carrier) = (false, false, null);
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
        if (proxy.IsInTree && proxy.Low == box.Min && proxy.High == box.Max) return;
        var away = Vector3.Abs(box.Centre) + box.Extents;
        bool isSomewhere = away.X < Farthest && away.Y < Farthest && away.Z < Farthest;
        bool isAlone = proxy.Ahead == null && proxy.Behind == null;
        if (proxy.IsInTree && !(isSomewhere && isAlone)) TakeOut(proxy); else if (proxy.IsInTree) Forget(proxy);
        (proxy.Low, proxy.High) = (box.Min, box.Max);
        if (isSomewhere) PutIn(proxy);
        if (!isSomewhere && !proxy.IsLost) Log.Warning($"\"{proxy.Collider.Transform.Path}\" lies too far away to be met", proxy.Collider);
        proxy.IsLost = !isSomewhere;
    }

    static ref Proxy? PlaceOf(Proxy proxy) => ref byBox[HashCode.Combine(proxy.Low, proxy.High) & byBox.Length - 1];

    static void PutIn(Proxy proxy) {
        if (proxy.Carrier == null) {
            ref var known = ref PlaceOf(proxy);
            if (known is { } other && other.Low == proxy.Low && other.High == proxy.High && other.Collider.IsTrigger == proxy.Collider.IsTrigger) {
                if (proxy.IsInTree) Tree.RemoveProxy(proxy);
                (proxy.Ahead, proxy.Behind, proxy.IsInTree) = (other, other.Behind, true);
                if (other.Behind != null) other.Behind.Ahead = proxy;
                other.Behind = proxy;
                return;
            }
            known = proxy;
        }
        if (proxy.IsInTree) Tree.Update(proxy);
        else { Tree.AddProxy(proxy, proxy.Carrier != null); added++; }
        proxy.IsInTree = true;
    }

    static void TakeOut(Proxy proxy) {
        Forget(proxy);
        var (ahead, behind) = (proxy.Ahead, proxy.Behind);
        if (ahead == null) Tree.RemoveProxy(proxy); else ahead.Behind = behind;
        if (behind != null) behind.Ahead = ahead;
        if (ahead == null && behind != null) Tree.AddProxy(behind, false);
        (proxy.Ahead, proxy.Behind, proxy.IsInTree) = (null, null, false);
    }

    static void Forget(Proxy proxy) {
        ref var known = ref PlaceOf(proxy);
        if (known == proxy) known = proxy.Ahead ?? proxy.Behind;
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
        // One after another they make a tree that is twice as slow as it could be.
        if (added <= Tree.Proxies.Count / 2 + 50) return;
        added = 0;
        Tree.Optimize(1);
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
