using Jitter2.Collision;

namespace Engine.Collisions;

/// <summary>
/// Puts colliders into the tree for queries and that of the solver, which compares a new one with all that lie in the same place. So those
/// in exactly the same box share a leaf: a pool may park thousands of them. What moves has some room there, and most of its steps change nothing.
/// </summary>
static class ColliderTrees {
    const float MovingRoom = 0.3f;

    static readonly Proxy?[] known = new Proxy?[1024];  // by the numbers of the boxes in which they came, the last one
    static int jumps;                                   // into the tree or across it, since it was put in order
    static bool hasBodies;                              // until the first one comes, the solver's tree is empty: many games have none

    static DynamicTree Tree => Colliders.Tree;

    /// <summary>Puts it into this box, wherever it was before.</summary>
    public static void Put(Proxy proxy, Bounds box) {
        if (proxy.IsInTree) {
            if (proxy.Low == box.Min && proxy.High == box.Max) return;
            if (proxy.Ahead == null && proxy.Behind == null && HasRoom(proxy, box)) { (proxy.Low, proxy.High) = (box.Min, box.Max); return; }
            if (IsApart(proxy, box)) jumps++;
            if (proxy.Ahead != null || proxy.Behind != null) Remove(proxy); else Forget(proxy);
        } else jumps++;
        (proxy.Low, proxy.High) = (box.Min, box.Max);
        if (proxy.Carrier == null && Join(proxy)) return;
        if (proxy.IsInTree) Move(proxy); else Add(proxy);
        proxy.IsInTree = true;
    }

    /// <summary>Takes it out. When others share its leaf, the next one has it from now on.</summary>
    public static void Remove(Proxy proxy) {
        Forget(proxy);
        var (ahead, behind) = (proxy.Ahead, proxy.Behind);
        if (ahead == null) TakeOut(proxy); else ahead.Behind = behind;
        if (behind != null) behind.Ahead = ahead;
        if (ahead == null && behind != null) Add(behind);
        (proxy.Ahead, proxy.Behind, proxy.IsInTree) = (null, null, false);
    }

    /// <summary>Things that are made in one place and then put elsewhere leave the solver's tree deep. Only bodies look into it.</summary>
    public static void PutInOrder() {
        int count = Tree.Proxies.Count;
        if (Carrier.All.Count == 0 || jumps < 50 + count / 8) return;
        jumps = 0;
        if (count > 50 && Tree.Nodes[Tree.Root].Height > 2 * BitOperations.Log2((uint)count)) Tree.Optimize(1);
    }

    public static void Clear() {
        Array.Clear(known);
        (jumps, hasBodies) = (0, false);
        QueryTree.Clear();
    }

    // To another one in the same box, if that can be found quickly.
    static bool Join(Proxy proxy) {
        proxy.KnownAt = HashCode.Combine(proxy.Low, proxy.High) & known.Length - 1;
        ref var last = ref known[proxy.KnownAt];
        if (last is not { } other || other.Low != proxy.Low || other.High != proxy.High || other.Collider.IsTrigger != proxy.Collider.IsTrigger) {
            last = proxy;
            return false;
        }
        if (proxy.IsInTree) TakeOut(proxy);
        (proxy.Ahead, proxy.Behind, proxy.IsInTree) = (other, other.Behind, true);
        if (other.Behind != null) other.Behind.Ahead = proxy;
        other.Behind = proxy;
        return true;
    }

    static void Add(Proxy proxy) {
        TakeRoom(proxy);
        if (proxy.Carrier != null && !hasBodies) ShowToSolver();
        if (hasBodies) Tree.AddProxy(proxy, proxy.Carrier != null);
        QueryTree.Add(proxy);
    }

    // In the order in which they came, so that the same scene always goes on the same way.
    static void ShowToSolver() {
        hasBodies = true;
        var all = new List<Proxy>();
        foreach (var proxy in QueryTree.Proxies) if (proxy != null) all.Add(proxy);
        all.Sort(static (a, b) => a.Id.CompareTo(b.Id));
        foreach (var proxy in all) Tree.AddProxy(proxy, false);
    }

    static void Move(Proxy proxy) {
        if (proxy.Carrier == null) proxy.Room = MovingRoom;
        TakeRoom(proxy);
        if (hasBodies) Tree.Update(proxy);
        QueryTree.Move(proxy);
    }

    static void TakeOut(Proxy proxy) {
        if (hasBodies) Tree.RemoveProxy(proxy);
        QueryTree.Remove(proxy);
    }

    static void TakeRoom(Proxy proxy) => (proxy.RoomLow, proxy.RoomHigh) = (proxy.Low - new Vector3(proxy.Room), proxy.High + new Vector3(proxy.Room));

    static bool HasRoom(Proxy proxy, Bounds box) => Vector3.Max(proxy.RoomLow, box.Min) == box.Min && Vector3.Min(proxy.RoomHigh, box.Max) == box.Max;

    static void Forget(Proxy proxy) {
        ref var last = ref known[proxy.KnownAt];
        if (last == proxy) last = proxy.Ahead ?? proxy.Behind;
    }

    static bool IsApart(Proxy proxy, Bounds box) {
        Vector3 low = Vector3.Max(proxy.Low, box.Min), high = Vector3.Min(proxy.High, box.Max);
        return low.X > high.X || low.Y > high.Y || low.Z > high.Z;
    }
}
