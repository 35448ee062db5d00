using Jitter2.Collision;

namespace Engine.Collisions;

/// <summary>
/// Puts colliders into the solver's tree of boxes, which compares a new one with all that lie in the same place. So those in exactly
/// the same box share a leaf: a pool may park thousands of them. What moves has some room there, and most of its steps change nothing.
/// </summary>
static class BoxTree {
    const float MovingRoom = 0.3f;

    static readonly Proxy?[] known = new Proxy?[1024];  // by the numbers of their boxes, the last one that came
    static int jumps;                                   // into the tree or across it, since it was put in order

    static DynamicTree Tree => Colliders.Tree;

    /// <summary>Puts it into this box, wherever it was before.</summary>
    public static void Put(Proxy proxy, Bounds box) {
        if (proxy.IsInTree) {
            if (proxy.Low == box.Min && proxy.High == box.Max) return;
            if (IsApart(proxy, box)) jumps++;
            if (proxy.Ahead != null || proxy.Behind != null) Remove(proxy); else Forget(proxy);
        } else jumps++;
        (proxy.Low, proxy.High) = (box.Min, box.Max);
        if (proxy.Carrier == null && Join(proxy)) return;
        if (proxy.IsInTree) Move(proxy); else Tree.AddProxy(proxy, proxy.Carrier != null);
        proxy.IsInTree = true;
    }

    /// <summary>Takes it out. When others share its leaf, the next one has it from now on.</summary>
    public static void Remove(Proxy proxy) {
        Forget(proxy);
        var (ahead, behind) = (proxy.Ahead, proxy.Behind);
        if (ahead == null) Tree.RemoveProxy(proxy); else ahead.Behind = behind;
        if (behind != null) behind.Ahead = ahead;
        if (ahead == null && behind != null) Tree.AddProxy(behind, false);
        (proxy.Ahead, proxy.Behind, proxy.IsInTree) = (null, null, false);
    }

    /// <summary>Things that are made in one place and then put elsewhere leave a tree so deep that rays take three times as long.</summary>
    public static void PutInOrder() {
        int count = Tree.Proxies.Count;
        if (jumps < 50 + count / 8) return;
        jumps = 0;
        if (count > 50 && Tree.Nodes[Tree.Root].Height > 2 * BitOperations.Log2((uint)count)) Tree.Optimize(1);
    }

    public static void Clear() {
        Array.Clear(known);
        jumps = 0;
    }

    // To another one in the same box, if that can be found quickly.
    static bool Join(Proxy proxy) {
        ref var last = ref LastIn(proxy);
        if (last is not { } other || other.Low != proxy.Low || other.High != proxy.High || other.Collider.IsTrigger != proxy.Collider.IsTrigger) {
            last = proxy;
            return false;
        }
        if (proxy.IsInTree) Tree.RemoveProxy(proxy);
        (proxy.Ahead, proxy.Behind, proxy.IsInTree) = (other, other.Behind, true);
        if (other.Behind != null) other.Behind.Ahead = proxy;
        other.Behind = proxy;
        return true;
    }

    static void Move(Proxy proxy) {
        ref readonly var room = ref Tree.Nodes[((IDynamicTreeProxy)proxy).NodePtr].ExpandedBox;
        if (Vector3.Max(room.Min.ToVector(), proxy.Low) == proxy.Low && Vector3.Min(room.Max.ToVector(), proxy.High) == proxy.High) return;
        if (proxy.Carrier == null) proxy.Room = MovingRoom;
        Tree.Update(proxy);
    }

    static ref Proxy? LastIn(Proxy proxy) => ref known[HashCode.Combine(proxy.Low, proxy.High) & known.Length - 1];

    static void Forget(Proxy proxy) {
        ref var last = ref LastIn(proxy);
        if (last == proxy) last = proxy.Ahead ?? proxy.Behind;
    }

    static bool IsApart(Proxy proxy, Bounds box) {
        Vector3 low = Vector3.Max(proxy.Low, box.Min), high = Vector3.Min(proxy.High, box.Max);
        return low.X > high.X || low.Y > high.Y || low.Z > high.Z;
    }
}
