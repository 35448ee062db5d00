namespace Engine.Collisions;

/// <summary>Gives the colliders whose boxes lie on a way, those behind nearer boxes first. One walk at a time.</summary>
ref struct TreeWalk {
    static (float To, int At)[] open = new (float, int)[128];          // nodes, and the spots of proxies as negative numbers

    readonly ReadOnlySpan<QueryTree.Node> nodes = QueryTree.Nodes;
    readonly ReadOnlySpan<Proxy?> proxies = QueryTree.Proxies;
    readonly Lane lane;
    int waiting;
    Proxy? same;                                        // in the box of the last one

    public TreeWalk(Lane lane) {
        this.lane = lane;
        if (QueryTree.Root != QueryTree.None) open[waiting++] = (0, QueryTree.Root);
    }

    /// <summary>The next one that may lie nearer than the distance.</summary>
    public Proxy? Next(float distance) {
        if (same is { } next) { same = next.Behind; return next; }
        while (waiting > 0) {
            var (to, at) = open[--waiting];
            if (to > distance) continue;
            if (at >= 0) { Open(at, distance); continue; }
            var proxy = proxies[~at]!;
            if (lane.To(proxy.Low, proxy.High, distance) == float.PositiveInfinity) continue;
            same = proxy.Behind;
            return proxy;
        }
        return null;
    }

    void Open(int at, float distance) {
        ref readonly var node = ref nodes[at];
        if (waiting + QueryTree.Width > open.Length) Array.Resize(ref open, open.Length * 2);
        int first = waiting;
        for (uint met = lane.To(node, distance, out var near); met != 0; met &= met - 1) {
            int slot = BitOperations.TrailingZeroCount(met), place = waiting++;
            float to = near[slot];
            for (; place > first && open[place - 1].To < to; place--) open[place] = open[place - 1];
            open[place] = (to, node.IsLeaf ? ~(at * QueryTree.Width + slot) : node.Children[slot]);
        }
    }
}
