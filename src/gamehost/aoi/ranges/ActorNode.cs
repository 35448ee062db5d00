using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>An actor in the lists, with its own ranges.</summary>
sealed class ActorNode(RangeList list, AOIActor actor) : RangeListNode(NodeOrder.ACTOR) {
    readonly RangeList list = list;
    ActorRange[] ranges = []; // the narrowest first

    public AOIActor Actor { get; } = actor;
    public float X { get; private set; }
    public float Z { get; private set; }

    /// <summary>Where it was when its last move ended.</summary>
    public float OldX { get; private set; }

    public float OldZ { get; private set; }

    /// <summary>Whoever has it in range now is told. That needs no look at corners which are farther away than any range is wide.</summary>
    public void Place(Vector3 pos) {
        list.Add(this, pos.X, pos.Z);
        SetPosition(pos);
        Settle();
        double reach = 2.0 * list.WidestRadius, rounding = 1e-6 * (Math.Abs(X) + reach);
        list.AlongX.PassLowerBounds(Index, (float)(X - reach - rounding));
    }

    public void Move(Vector3 pos) {
        SetPosition(pos);
        int wayX = X.CompareTo(OldX), wayZ = Z.CompareTo(OldZ);
        // First the corners ahead of it take in what its ranges now hold, the widest first.
        for (int i = ranges.Length - 1; i >= 0; i--) list.AlongX.Shuffle(ranges[i].Ahead(wayX), wayX);
        for (int i = ranges.Length - 1; i >= 0; i--) list.AlongZ.Shuffle(ranges[i].Ahead(wayZ), wayZ);
        // Then it passes the corners of others.
        list.AlongX.Shuffle(Index, wayX);
        list.AlongZ.Shuffle(Index, wayZ);
        // Then the corners behind it let go of the rest, the narrowest first.
        foreach (ref ActorRange range in ranges.AsSpan()) list.AlongX.Shuffle(range.Ahead(-wayX), wayX);
        foreach (ref ActorRange range in ranges.AsSpan()) list.AlongZ.Shuffle(range.Ahead(-wayZ), wayZ);
        Settle();
    }

    void SetPosition(Vector3 pos) {
        (X, Z) = (pos.X, pos.Z);
        list.AlongX.SetPlace(Index, X, NodeOrder.ACTOR);
        list.AlongZ.SetPlace(Index, Z, NodeOrder.ACTOR);
        list.AlongZ.SetCover(Index, X, X);
        foreach (ref ActorRange range in ranges.AsSpan()) range.Follow(list, X, Z);
    }

    void Settle() {
        (OldX, OldZ) = (X, Z);
        list.AlongX.SetCover(Index, Z, Z);
        foreach (ref ActorRange range in ranges.AsSpan()) range.Settle(list, Z);
    }

    public void Remove() => list.Remove(this);

    public bool WasInXRange(float oldCenterX, float oldRadius) => IsInRange(OldX, oldCenterX, oldRadius);
    public bool WasInZRange(float oldCenterZ, float oldRadius) => IsInRange(OldZ, oldCenterZ, oldRadius);
    public bool IsInXRange(float centerX, float radius) => IsInRange(X, centerX, radius);
    public bool IsInZRange(float centerZ, float radius) => IsInRange(Z, centerZ, radius);

    static bool IsInRange(float at, float center, float radius) => radius >= float.Epsilon && center - radius <= at && at <= center + radius;

    /// <summary>Links the corners of a new range beside the actor. Nobody has been in it yet.</summary>
    public void AddRange(RangeListTriggerNode lower, RangeListTriggerNode upper) {
        list.AddBeside(this, lower, false);
        list.AddBeside(this, upper, true);
        ranges = [.. ranges, new ActorRange { Lower = lower.Index, Upper = upper.Index }];
    }

    public void RemoveRange(RangeListTriggerNode lower, RangeListTriggerNode upper) {
        ranges = [.. ranges.Where(range => range.Lower != lower.Index)];
        list.Remove(lower);
        list.Remove(upper);
    }

    /// <summary>The corners walk outwards or inwards, and tell whom they pass.</summary>
    public void Resize(RangeListTriggerNode lower, float radius) {
        list.WidestRadius = Math.Max(list.WidestRadius, radius);
        ref ActorRange range = ref ranges[Array.FindIndex(ranges, range => range.Lower == lower.Index)];
        int outwards = radius.CompareTo(range.Radius);
        range.Radius = radius;
        range.Follow(list, X, Z);
        list.AlongX.Shuffle(range.Upper, outwards);
        list.AlongZ.Shuffle(range.Upper, outwards);
        list.AlongX.Shuffle(range.Lower, -outwards);
        list.AlongZ.Shuffle(range.Lower, -outwards);
        range.Settle(list, Z);
        Array.Sort(ranges, static (a, b) => a.Radius.CompareTo(b.Radius));
    }
}
