using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>An actor in the lists, with its own ranges.</summary>
sealed class ActorNode(RangeList list, AOIActor actor) : RangeListNode(NodeOrder.ACTOR) {
    readonly RangeList _list = list;
    ActorRange[] _ranges = []; // the narrowest first

    public AOIActor Actor { get; } = actor;
    public float X { get; private set; }
    public float Z { get; private set; }

    /// <summary>Where it was when its last move ended.</summary>
    public float OldX { get; private set; }

    public float OldZ { get; private set; }

    /// <summary>Whoever has it in range now is told. That needs no look at corners which are farther away than any range is wide.</summary>
    public void Place(Vector3 pos) {
        _list.Add(this, pos.X, pos.Z);
        SetPosition(pos);
        Settle();
        double reach = 2.0 * _list.WidestRadius, rounding = 1e-6 * (Math.Abs(X) + reach);
        _list.AlongX.PassLowerBounds(Index, (float)(X - reach - rounding));
    }

    public void Move(Vector3 pos) {
        SetPosition(pos);
        int wayX = X.CompareTo(OldX), wayZ = Z.CompareTo(OldZ);
        // First the corners ahead of it take in what its ranges now hold, the widest first.
        for (int i = _ranges.Length - 1; i >= 0; i--) _list.AlongX.Shuffle(_ranges[i].Ahead(wayX), wayX);
        for (int i = _ranges.Length - 1; i >= 0; i--) _list.AlongZ.Shuffle(_ranges[i].Ahead(wayZ), wayZ);
        // Then it passes the corners of others.
        _list.AlongX.Shuffle(Index, wayX);
        _list.AlongZ.Shuffle(Index, wayZ);
        // Then the corners behind it let go of the rest, the narrowest first.
        foreach (ref ActorRange range in _ranges.AsSpan()) _list.AlongX.Shuffle(range.Ahead(-wayX), wayX);
        foreach (ref ActorRange range in _ranges.AsSpan()) _list.AlongZ.Shuffle(range.Ahead(-wayZ), wayZ);
        Settle();
    }

    void SetPosition(Vector3 pos) {
        (X, Z) = (pos.X, pos.Z);
        _list.AlongX.SetPlace(Index, X, NodeOrder.ACTOR);
        _list.AlongZ.SetPlace(Index, Z, NodeOrder.ACTOR);
        _list.AlongZ.SetCover(Index, X, X);
        foreach (ref ActorRange range in _ranges.AsSpan()) range.Follow(_list, X, Z);
    }

    void Settle() {
        (OldX, OldZ) = (X, Z);
        _list.AlongX.SetCover(Index, Z, Z);
        foreach (ref ActorRange range in _ranges.AsSpan()) range.Settle(_list, Z);
    }

    public void Remove() => _list.Remove(this);

    public bool WasInXRange(float oldCenterX, float oldRadius) => IsInRange(OldX, oldCenterX, oldRadius);
    public bool WasInZRange(float oldCenterZ, float oldRadius) => IsInRange(OldZ, oldCenterZ, oldRadius);
    public bool IsInXRange(float centerX, float radius) => IsInRange(X, centerX, radius);
    public bool IsInZRange(float centerZ, float radius) => IsInRange(Z, centerZ, radius);

    static bool IsInRange(float at, float center, float radius) => radius >= float.Epsilon && center - radius <= at && at <= center + radius;

    /// <summary>Links the corners of a new range beside the actor. Nobody has been in it yet.</summary>
    public void AddRange(RangeListTriggerNode lower, RangeListTriggerNode upper) {
        _list.AddBeside(this, lower, false);
        _list.AddBeside(this, upper, true);
        _ranges = [.. _ranges, new ActorRange { Lower = lower.Index, Upper = upper.Index }];
    }

    public void RemoveRange(RangeListTriggerNode lower, RangeListTriggerNode upper) {
        _ranges = [.. _ranges.Where(range => range.Lower != lower.Index)];
        _list.Remove(lower);
        _list.Remove(upper);
    }

    /// <summary>The corners walk outwards or inwards, and tell whom they pass.</summary>
    public void Resize(RangeListTriggerNode lower, float radius) {
        _list.WidestRadius = Math.Max(_list.WidestRadius, radius);
        ref ActorRange range = ref _ranges[Array.FindIndex(_ranges, range => range.Lower == lower.Index)];
        int outwards = radius.CompareTo(range.Radius);
        range.Radius = radius;
        range.Follow(_list, X, Z);
        _list.AlongX.Shuffle(range.Upper, outwards);
        _list.AlongZ.Shuffle(range.Upper, outwards);
        _list.AlongX.Shuffle(range.Lower, -outwards);
        _list.AlongZ.Shuffle(range.Lower, -outwards);
        range.Settle(_list, Z);
        Array.Sort(_ranges, static (a, b) => a.Radius.CompareTo(b.Radius));
    }
}
