namespace Kestrix.GameHost.AOI.Internal;

/// <summary>One square range of an actor. Its two corners stand in the lists, and follow the actor.</summary>
struct ActorRange {
    public int Lower; // the corners' numbers in the lists
    public int Upper;
    public float Radius;

    /// <summary>The corner that leads on the way up or down.</summary>
    public readonly int Ahead(int way) => way > 0 ? Upper : Lower;

    /// <summary>The actor has moved, or the range has another radius. The corners still have to walk to their new places.</summary>
    public readonly void Follow(RangeList list, float x, float z) {
        list.AlongX.SetPlace(Lower, x - Radius, RangeListNode.NodeOrder.LOWER_BOUND);
        list.AlongX.SetPlace(Upper, x + Radius, RangeListNode.NodeOrder.UPPER_BOUND);
        list.AlongZ.SetPlace(Lower, z - Radius, RangeListNode.NodeOrder.LOWER_BOUND);
        list.AlongZ.SetPlace(Upper, z + Radius, RangeListNode.NodeOrder.UPPER_BOUND);
        list.AlongZ.SetCover(Lower, x - Radius, x + Radius);
        list.AlongZ.SetCover(Upper, x - Radius, x + Radius);
    }

    /// <summary>They have arrived: the next move starts from here.</summary>
    public readonly void Settle(RangeList list, float z) {
        list.AlongX.SetCover(Lower, z - Radius, z + Radius);
        list.AlongX.SetCover(Upper, z - Radius, z + Radius);
    }
}
