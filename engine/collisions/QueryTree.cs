using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine.Collisions;

/// <summary>
/// The tree of boxes that queries go through. A node has up to eight boxes side by side, which are tested at once: a ray opens a few
/// nodes, where the solver's tree of pairs would have it read dozens all over the memory.
/// </summary>
static class QueryTree {
    public const int Width = 8, None = -1;

    const int Fewest = 2;                               // in each half of a node that was full

    public struct Node {
        public InlineArray8<float> LowX, LowY, LowZ, HighX, HighY, HighZ;
        public InlineArray8<int> Children;
        public int Count, Spot;                         // where the node above has it
        public bool IsLeaf;                             // it has proxies in place of children
    }

    static Node[] nodes = new Node[16];
    static Proxy?[] proxies = new Proxy?[16 * Width];   // by their spots: the number of the node, and which of its boxes
    static int used, free = None;

    public static int Root { get; private set; } = None;
    public static ReadOnlySpan<Node> Nodes => nodes;
    public static ReadOnlySpan<Proxy?> Proxies => proxies;

    /// <summary>Adds a proxy with all the room that it has.</summary>
    public static void Add(Proxy proxy) {
        Vector3 low = proxy.RoomLow, high = proxy.RoomHigh;
        if (Root == None) Root = Take(isLeaf: true);
        if (nodes[Root].Count == Width) {
            int full = Root;
            Root = Take(isLeaf: false);
            Append(Root, BoxOf(full), full, null);
            Split(Root, 0);
        }
        int at = Root;
        while (!nodes[at].IsLeaf) {
            int best = Cheapest(at, low, high);
            if (nodes[nodes[at].Children[best]].Count == Width) {
                Split(at, best);
                int other = nodes[at].Count - 1;
                if (CostOf(at, other, low, high) < CostOf(at, best, low, high)) best = other;
            }
            var box = BoxAt(at, best);
            SetBox(at, best, (Vector3.Min(box.Low, low), Vector3.Max(box.High, high)));
            at = nodes[at].Children[best];
        }
        Append(at, (low, high), None, proxy);
    }

    public static void Remove(Proxy proxy) {
        int spot = proxy.Spot, node = spot / Width;
        Drop(node, spot % Width);
        while (nodes[node].Count == 0) {
            spot = nodes[node].Spot;
            Give(node);
            if (node == Root) { Root = None; return; }
            node = spot / Width;
            Drop(node, spot % Width);
        }
        for (; node != Root; node = spot / Width) {
            spot = nodes[node].Spot;
            var box = BoxOf(node);
            if (BoxAt(spot / Width, spot % Width) == box) break;
            SetBox(spot / Width, spot % Width, box);
        }
        while (nodes[Root] is { IsLeaf: false, Count: 1 }) {
            int only = nodes[Root].Children[0];
            Give(Root);
            Root = only;
        }
    }

    /// <summary>Its room has changed. Where the node has a place for that, nothing else does.</summary>
    public static void Move(Proxy proxy) {
        int node = proxy.Spot / Width;
        if (node != Root) {
            var (low, high) = BoxAt(nodes[node].Spot / Width, nodes[node].Spot % Width);
            if (Vector3.Min(low, proxy.RoomLow) != low || Vector3.Max(high, proxy.RoomHigh) != high) {
                Remove(proxy);
                Add(proxy);
                return;
            }
        }
        SetBox(node, proxy.Spot % Width, (proxy.RoomLow, proxy.RoomHigh));
    }

    public static void Clear() {
        Array.Clear(proxies);
        (used, free, Root) = (0, None, None);
    }

    // Into the halves that are the smallest, along one of the axes.
    static void Split(int parent, int slot) {
        int from = nodes[parent].Children[slot], to = Take(nodes[from].IsLeaf);
        Span<int> order = stackalloc int[Width], best = stackalloc int[Width];
        Span<float> keys = stackalloc float[Width];
        var (least, cut) = (float.PositiveInfinity, Fewest);
        for (int by = 0; by < 3; by++) {
            for (int i = 0; i < Width; i++) {
                var (low, high) = BoxAt(from, i);
                (order[i], keys[i]) = (i, low[by] + high[by]);
            }
            keys.Sort(order);
            for (int c = Fewest; c <= Width - Fewest; c++) {
                float cost = AreaOf(from, order[..c]) * c + AreaOf(from, order[c..]) * (Width - c);
                if (cost >= least) continue;
                (least, cut) = (cost, c);
                order.CopyTo(best);
            }
        }
        var leaving = best[cut..];
        leaving.Sort();
        for (int i = leaving.Length - 1; i >= 0; i--) {
            Append(to, BoxAt(from, leaving[i]), nodes[from].Children[leaving[i]], proxies[from * Width + leaving[i]]);
            Drop(from, leaving[i]);
        }
        SetBox(parent, slot, BoxOf(from));
        Append(parent, BoxOf(to), to, null);
    }

    // ---- nodes ----

    static int Take(bool isLeaf) {
        int node = free;
        if (node != None) free = nodes[node].Spot; else node = used++;
        if (node == nodes.Length) {
            Array.Resize(ref nodes, 2 * node);
            Array.Resize(ref proxies, 2 * node * Width);
        }
        (nodes[node].Count, nodes[node].Spot, nodes[node].IsLeaf) = (0, None, isLeaf);
        return node;
    }

    static void Give(int node) => (nodes[node].Spot, free) = (free, node);

    static void Append(int node, (Vector3, Vector3) box, int child, Proxy? proxy) {
        int slot = nodes[node].Count++;
        SetBox(node, slot, box);
        Link(node, slot, child, proxy);
    }

    static void Link(int node, int slot, int child, Proxy? proxy) {
        int spot = node * Width + slot;
        (nodes[node].Children[slot], proxies[spot]) = (child, proxy);
        if (proxy != null) proxy.Spot = spot; else nodes[child].Spot = spot;
    }

    // The last one takes its place.
    static void Drop(int node, int slot) {
        int last = --nodes[node].Count;
        if (slot != last) {
            SetBox(node, slot, BoxAt(node, last));
            Link(node, slot, nodes[node].Children[last], proxies[node * Width + last]);
        }
        proxies[node * Width + last] = null;
    }

    // ---- boxes ----

    static (Vector3 Low, Vector3 High) BoxAt(int node, int slot) {
        ref var n = ref nodes[node];
        return (new(n.LowX[slot], n.LowY[slot], n.LowZ[slot]), new(n.HighX[slot], n.HighY[slot], n.HighZ[slot]));
    }

    static void SetBox(int node, int slot, (Vector3 Low, Vector3 High) box) {
        ref var n = ref nodes[node];
        (n.LowX[slot], n.LowY[slot], n.LowZ[slot]) = (box.Low.X, box.Low.Y, box.Low.Z);
        (n.HighX[slot], n.HighY[slot], n.HighZ[slot]) = (box.High.X, box.High.Y, box.High.Z);
    }

    static (Vector3 Low, Vector3 High) BoxOf(int node) {
        var all = BoxAt(node, 0);
        for (int i = 1; i < nodes[node].Count; i++) {
            var (low, high) = BoxAt(node, i);
            all = (Vector3.Min(all.Low, low), Vector3.Max(all.High, high));
        }
        return all;
    }

    static float AreaOf(int node, ReadOnlySpan<int> slots) {
        var all = BoxAt(node, slots[0]);
        foreach (int slot in slots[1..]) {
            var (low, high) = BoxAt(node, slot);
            all = (Vector3.Min(all.Low, low), Vector3.Max(all.High, high));
        }
        return AreaOf(all.Low, all.High);
    }

    static float AreaOf(Vector3 low, Vector3 high) {
        var size = high - low;
        return size.X * size.Y + size.Y * size.Z + size.Z * size.X;
    }

    // The child that a new box costs the least, all of them reckoned side by side; the first of equals.
    static int Cheapest(int node, Vector3 low, Vector3 high) {
        ref var n = ref nodes[node];
        Vector256<float> lowX = All(ref n.LowX), lowY = All(ref n.LowY), lowZ = All(ref n.LowZ);
        Vector256<float> highX = All(ref n.HighX), highY = All(ref n.HighY), highZ = All(ref n.HighZ);
        var before = Areas(highX - lowX, highY - lowY, highZ - lowZ);
        var after = Areas(
            Vector256.Max(highX, Vector256.Create(high.X)) - Vector256.Min(lowX, Vector256.Create(low.X)),
            Vector256.Max(highY, Vector256.Create(high.Y)) - Vector256.Min(lowY, Vector256.Create(low.Y)),
            Vector256.Max(highZ, Vector256.Create(high.Z)) - Vector256.Min(lowZ, Vector256.Create(low.Z)));
        var costs = after - before + after / 100;
        int best = 0;
        for (int i = 1; i < n.Count; i++) if (costs[i] < costs[best]) best = i;
        return best;

        static Vector256<float> All(ref InlineArray8<float> values) => Vector256.LoadUnsafe(ref values[0]);
        static Vector256<float> Areas(Vector256<float> x, Vector256<float> y, Vector256<float> z) => x * y + y * z + z * x;
    }

    // How many more rays will meet the node; of those that have room already the smaller one is better. More weight on that makes nodes overlap.
    static float CostOf(int node, int slot, Vector3 low, Vector3 high) {
        var box = BoxAt(node, slot);
        float after = AreaOf(Vector3.Min(box.Low, low), Vector3.Max(box.High, high));
        return after - AreaOf(box.Low, box.High) + after / 100;
    }
}
