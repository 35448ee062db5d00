namespace Kestrix.GameHost.AOI.Internal;

/// <summary>One entry of the sorted lists: an actor, or one corner of a range. It has a place along X and one along Z.</summary>
abstract class RangeListNode(RangeListNode.NodeOrder order) {
    /// <summary>At the same coordinate a lower bound stands before an actor and an upper one behind, so who stands on a bound is inside.</summary>
    public enum NodeOrder : ushort {
        HEAD = 0,
        LOWER_BOUND = 1,
        ACTOR = 2,
        UPPER_BOUND = 3,
        ANCHOR = 4,
        TAIL = 5,
    }

    public NodeOrder Order { get; } = order;

    /// <summary>The node's number in its list, while it is there.</summary>
    public int Index { get; set; }
}
