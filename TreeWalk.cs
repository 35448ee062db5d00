using Jitter2.Collision;

namespace Engine.Collisions;

/// <summary>Gives the colliders whose boxes lie on a way, those behind nearer boxes first. One walk at a time.</summary>
ref struct TreeWalk {
    static int[] open = new int[128];

    readonly ReadOnlySpan<DynamicTree.Node> nodes;
    readonly Lane lane;
    int waiting;
    Proxy? same;                                        // in the box of the last one

    public TreeWalk(Lane lane) {
        nodes = Colliders.Tree.Nodes;
        this.lane = lane;
        if (Colliders.Tree.Root != DynamicTree.NullNode) open[waiting++] = Colliders.Tree.Root;
    }

    /// <summary>The next one that may lie nearer than the distance.</summary>
    public Proxy? Next(float distance) {
        if (same is { } next) { same = next.Behind; return next; }
        while (waiting > 0) {
            ref readonly var node = ref nodes[open[--waiting]];
            if (node.IsLeaf) {
                var proxy = (Proxy)node.Proxy!;
                if (lane.To(proxy.Low, proxy.High, distance) == float.PositiveInfinity) continue;
                same = proxy.Behind;
                return proxy;
            }
            float left = To(node.Left, distance), right = To(node.Right, distance);
            if (waiting + 2 > open.Length) Array.Resize(ref open, open.Length * 2);
            var (near, far) = left <= right ? (node.Left, node.Right) : (node.Right, node.Left);
            if (Math.Max(left, right) < float.PositiveInfinity) open[waiting++] = far;
            if (Math.Min(left, right) < float.PositiveInfinity) open[waiting++] = near;
        }
        return null;
    }

    readonly float To(int node, float distance) {
        ref readonly var box = ref nodes[node].ExpandedBox;
        return lane.To(box.Min.ToVector(), box.Max.ToVector(), distance);
    }
}
