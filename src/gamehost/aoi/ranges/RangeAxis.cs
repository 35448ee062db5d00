using System.Runtime.CompilerServices;

namespace Kestrix.GameHost.AOI.Internal;

delegate void RangeCrossing(RangeListTriggerNode trigger, ActorNode actor, bool positiveCrossed);

/// <summary>
/// The nodes of a <see cref="RangeList"/> sorted along one axis. What a walk reads of a node lies in 24 bytes of one array, so
/// that the neighbours of ten thousand actors fit into the processor's cache.
/// </summary>
sealed class RangeAxis {
    const int Head = 0, Tail = 1, OrderBits = 3;

    struct Link {
        public long Key; // coordinate and order, as one number
        public int Prev;
        public int Next;
        public float Low; // what the node covers on the other axis
        public float High;
    }

    readonly RangeCrossing _crossed;
    RangeListNode?[] _nodes;
    Link[] _links;

    public RangeAxis(RangeListNode?[] nodes, RangeCrossing crossed) {
        (_nodes, _crossed) = (nodes, crossed);
        _links = new Link[nodes.Length];
        _links[Head] = new Link { Key = long.MinValue, Next = Tail };
        _links[Tail] = new Link { Key = long.MaxValue, Prev = Head };
    }

    public void Grow(RangeListNode?[] nodes) {
        _nodes = nodes;
        Array.Resize(ref _links, nodes.Length);
    }

    public void SetPlace(int index, float at, RangeListNode.NodeOrder order) {
        int bits = at == 0 ? 0 : BitConverter.SingleToInt32Bits(at);
        if (bits < 0) bits ^= int.MaxValue;
        _links[index].Key = (long)bits << OrderBits | (uint)order;
    }

    /// <summary>Nodes that have nothing in common here don't meet: most crossings end with this.</summary>
    public void SetCover(int index, float low, float high) => (_links[index].Low, _links[index].High) = (low, high);

    public void InsertFirst(int index) => InsertBetween(Head, index, _links[Head].Next);

    public void InsertBefore(int next, int index) => InsertBetween(_links[next].Prev, index, next);

    public void InsertAfter(int before, int index) => InsertBetween(before, index, _links[before].Next);

    public void Remove(int index) => Unlink(ref _links[index]);

    /// <summary>
    /// Brings a node that has moved up or down to its place. It also passes its equals: other corners of the same owner have moved
    /// with it, and may still stand in the old place.
    /// </summary>
    public void Shuffle(int index, bool up) {
        Link[] links = _links;
        ref Link node = ref links[index];
        if (up) {
            int next = node.Next;
            for (; node.Key >= links[next].Key; next = links[next].Next) Pass(index, next, true);
            if (next == node.Next) return;
            Unlink(ref node);
            InsertBefore(next, index);
        } else {
            int before = node.Prev;
            for (; node.Key <= links[before].Key; before = links[before].Prev) Pass(index, before, false);
            if (before == node.Prev) return;
            Unlink(ref node);
            InsertAfter(before, index);
        }
    }

    /// <summary>Only an actor and a corner have something to tell each other.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Pass(int index, int passed, bool forward) {
        ref Link node = ref _links[index], other = ref _links[passed];
        if (IsActor(node) != IsActor(other) && node.Low <= other.High && other.Low <= node.High) Meet(index, passed, forward);
    }

    static bool IsActor(in Link link) => ((int)link.Key & (1 << OrderBits) - 1) == (int)RangeListNode.NodeOrder.ACTOR;

    void Meet(int index, int passed, bool forward) {
        if (_nodes[index] is ActorNode actor) _crossed((RangeListTriggerNode)_nodes[passed]!, actor, forward);
        else _crossed((RangeListTriggerNode)_nodes[index]!, (ActorNode)_nodes[passed]!, !forward);
    }

    void InsertBetween(int before, int index, int next) {
        (_links[index].Prev, _links[index].Next) = (before, next);
        _links[before].Next = _links[next].Prev = index;
    }

    void Unlink(ref Link node) => (_links[node.Prev].Next, _links[node.Next].Prev) = (node.Next, node.Prev);
}
