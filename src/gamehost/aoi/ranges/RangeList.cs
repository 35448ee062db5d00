namespace Kestrix.GameHost.AOI.Internal;

/// <summary>All actors of a world and the corners of their ranges, sorted along X and along Z.</summary>
sealed class RangeList {
    RangeListNode?[] _nodes = new RangeListNode?[64];
    readonly Stack<int> _free = new();
    int _used = 2; // the two ends of each axis

    public RangeList() {
        AlongX = new RangeAxis(_nodes, static (trigger, actor, positiveCrossed) => trigger.OnCrossedByX(actor, positiveCrossed));
        AlongZ = new RangeAxis(_nodes, static (trigger, actor, positiveCrossed) => trigger.OnCrossedByZ(actor, positiveCrossed));
    }

    /// <summary>X moves first, so here counts what a node covered along Z before its move.</summary>
    public RangeAxis AlongX { get; }

    /// <summary>Here counts what a node covers along X by now.</summary>
    public RangeAxis AlongZ { get; }

    /// <summary>Puts the node in front of all others; a shuffle then brings it to its place.</summary>
    public void Add(RangeListNode node) {
        Register(node);
        AlongX.InsertFirst(node.Index);
        AlongZ.InsertFirst(node.Index);
    }

    public void AddBefore(RangeListNode next, RangeListNode node) {
        Register(node);
        AlongX.InsertBefore(next.Index, node.Index);
        AlongZ.InsertBefore(next.Index, node.Index);
    }

    public void AddAfter(RangeListNode before, RangeListNode node) {
        Register(node);
        AlongX.InsertAfter(before.Index, node.Index);
        AlongZ.InsertAfter(before.Index, node.Index);
    }

    void Register(RangeListNode node) {
        if (!_free.TryPop(out int index)) index = _used++;
        if (index == _nodes.Length) {
            Array.Resize(ref _nodes, 2 * index);
            AlongX.Grow(_nodes);
            AlongZ.Grow(_nodes);
        }
        _nodes[index] = node;
        node.Index = index;
    }

    public void Remove(RangeListNode node) {
        AlongX.Remove(node.Index);
        AlongZ.Remove(node.Index);
        _nodes[node.Index] = null;
        _free.Push(node.Index);
    }

    public void SetPlace(RangeListNode node) {
        AlongX.SetPlace(node.Index, node.X, node.Order);
        AlongZ.SetPlace(node.Index, node.Z, node.Order);
    }
}
