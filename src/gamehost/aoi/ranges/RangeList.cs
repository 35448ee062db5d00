namespace Kestrix.GameHost.AOI.Internal;

/// <summary>All actors of a world and the corners of their ranges, sorted along X and along Z.</summary>
sealed class RangeList {
    readonly List<RangeListNode?> nodes = [null]; // number 0 are the ends of each axis
    readonly Stack<int> free = new();

    public RangeList() {
        AlongX = new RangeAxis(this, static (trigger, actor, positiveCrossed) => trigger.OnCrossedByX(actor, positiveCrossed));
        AlongZ = new RangeAxis(this, static (trigger, actor, positiveCrossed) => trigger.OnCrossedByZ(actor, positiveCrossed));
    }

    /// <summary>X moves first, so here counts what a node covered along Z before its move.</summary>
    public RangeAxis AlongX { get; }

    /// <summary>Here counts what a node covers along X by now.</summary>
    public RangeAxis AlongZ { get; }

    /// <summary>No range has ever been wider.</summary>
    public float WidestRadius { get; set; }

    public RangeListNode this[int index] => nodes[index]!;

    public void Add(RangeListNode node, float x, float z) {
        Register(node);
        AlongX.Insert(node.Index, x, node.Order);
        AlongZ.Insert(node.Index, z, node.Order);
    }

    /// <summary>The new node still has to get its coordinates, and to walk there.</summary>
    public void AddBeside(RangeListNode other, RangeListNode node, bool behind) {
        Register(node);
        AlongX.InsertBeside(other.Index, node.Index, behind);
        AlongZ.InsertBeside(other.Index, node.Index, behind);
    }

    void Register(RangeListNode node) {
        if (free.TryPop(out int index)) {
            nodes[index] = node;
        } else {
            index = nodes.Count;
            nodes.Add(node);
        }
        node.Index = index;
    }

    public void Remove(RangeListNode node) {
        AlongX.Remove(node.Index);
        AlongZ.Remove(node.Index);
        nodes[node.Index] = null;
        free.Push(node.Index);
    }
}
