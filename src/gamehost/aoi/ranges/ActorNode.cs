using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>The two corners of one range.</summary>
readonly record struct TriggerPair(RangeListTriggerNode Lower, RangeListTriggerNode Upper);

/// <summary>An actor in the lists, with the corners of its own ranges. Those move along with it.</summary>
sealed class ActorNode(RangeList list, string id) : RangeListNode(list, NodeOrder.ACTOR) {
    static readonly Comparison<TriggerPair> s_byX = (a, b) => a.Upper.X.CompareTo(b.Upper.X);
    static readonly Comparison<TriggerPair> s_byZ = (a, b) => a.Upper.Z.CompareTo(b.Upper.Z);

    readonly Dictionary<string, TriggerPair> _triggers = [];
    readonly List<TriggerPair> _triggersInX = [];
    readonly List<TriggerPair> _triggersInZ = [];

    public string Id { get; } = id;

    /// <summary>Where it was when its last move ended.</summary>
    public float OldX { get; private set; }

    public float OldZ { get; private set; }

    /// <summary>Until it has been placed it was nowhere: no range has held it.</summary>
    public void Place(Vector3 pos) {
        (OldX, OldZ) = (float.NaN, float.NaN);
        _list.Add(this);
        _list.AlongX.SetCover(Index, float.NaN, float.NaN);
        SetPosition(pos);
        ShuffleXThenZ();
        UpdateLastPosition();
    }

    public void Move(Vector3 pos) {
        SetPosition(pos);
        bool incX = OldX < X, incZ = OldZ < Z;
        ExpandTrigger(incX, incZ);
        ShuffleXThenZ();
        shrinkTrigger(incX, incZ);
        UpdateLastPosition();
    }

    void SetPosition(Vector3 pos) {
        (X, Z) = (pos.X, pos.Z);
        _list.SetPlace(this);
        _list.AlongZ.SetCover(Index, X, X);
        foreach (TriggerPair pair in _triggersInX) {
            pair.Lower.FollowOwner();
            pair.Upper.FollowOwner();
        }
    }

    /// <summary>The corners ahead of the actor take in what its ranges now hold, the widest range first.</summary>
    void ExpandTrigger(bool incX, bool incZ) {
        for (int i = _triggersInX.Count - 1; i >= 0; i--) (incX ? _triggersInX[i].Upper : _triggersInX[i].Lower).ShuffleX();
        for (int i = _triggersInZ.Count - 1; i >= 0; i--) (incZ ? _triggersInZ[i].Upper : _triggersInZ[i].Lower).ShuffleZ();
    }

    /// <summary>The corners behind it let go of the rest, the narrowest range first.</summary>
    void shrinkTrigger(bool incX, bool incZ) {
        foreach (TriggerPair pair in _triggersInX) (incX ? pair.Lower : pair.Upper).ShuffleX();
        foreach (TriggerPair pair in _triggersInZ) (incZ ? pair.Lower : pair.Upper).ShuffleZ();
    }

    void UpdateLastPosition() {
        (OldX, OldZ) = (X, Z);
        _list.AlongX.SetCover(Index, Z, Z);
        foreach (TriggerPair pair in _triggersInX) {
            pair.Lower.UpdateLast();
            pair.Upper.UpdateLast();
        }
    }

    public bool WasInXRange(float oldCenterX, float oldRadius) => IsInRange(OldX, oldCenterX, oldRadius);
    public bool WasInZRange(float oldCenterZ, float oldRadius) => IsInRange(OldZ, oldCenterZ, oldRadius);
    public bool IsInXRange(float centerX, float radius) => IsInRange(X, centerX, radius);
    public bool IsInZRange(float centerZ, float radius) => IsInRange(Z, centerZ, radius);

    static bool IsInRange(float at, float center, float radius) => radius >= float.Epsilon && center - radius <= at && at <= center + radius;

    /// <summary>The corners start at the actor; nobody has been in the range yet.</summary>
    public void LinkTriggers(string aoiId, TriggerPair pair, float radius) {
        _list.AddBefore(this, pair.Lower);
        _list.AddAfter(this, pair.Upper);
        _list.AlongX.SetCover(pair.Lower.Index, float.NaN, float.NaN);
        _list.AlongX.SetCover(pair.Upper.Index, float.NaN, float.NaN);
        pair.Lower.setRadius(radius);
        pair.Upper.setRadius(radius);
        _triggers.Add(aoiId, pair);
        OnTriggersUpdated();
    }

    public void UnlinkTriggers(string aoiId, TriggerPair pair) {
        pair.Lower.RemoveFromList();
        pair.Upper.RemoveFromList();
        _triggers.Remove(aoiId);
        OnTriggersUpdated();
    }

    /// <summary>A range has begun, ended or changed its radius.</summary>
    public void OnTriggersUpdated() {
        _triggersInX.Clear();
        _triggersInX.AddRange(_triggers.Values);
        _triggersInX.Sort(s_byX);
        _triggersInZ.Clear();
        _triggersInZ.AddRange(_triggers.Values);
        _triggersInZ.Sort(s_byZ);
    }
}
