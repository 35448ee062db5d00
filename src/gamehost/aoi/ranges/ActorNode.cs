using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>The two corners of one range.</summary>
readonly record struct TriggerPair(RangeListTriggerNode Lower, RangeListTriggerNode Upper);

/// <summary>An actor in the lists, with the corners of its own ranges. Those move along with it.</summary>
sealed class ActorNode(RangeList list, string id) : RangeListNode(list, NodeOrder.ACTOR) {
    TriggerPair[] _triggers = []; // the narrowest first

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
        ShuffleX(true);
        ShuffleZ(true);
        UpdateLastPosition();
    }

    public void Move(Vector3 pos) {
        SetPosition(pos);
        bool incX = OldX < X, incZ = OldZ < Z;
        ExpandTrigger(incX, incZ);
        ShuffleX(incX);
        ShuffleZ(incZ);
        shrinkTrigger(incX, incZ);
        UpdateLastPosition();
    }

    void SetPosition(Vector3 pos) {
        (X, Z) = (pos.X, pos.Z);
        _list.SetPlace(this);
        _list.AlongZ.SetCover(Index, X, X);
        foreach (TriggerPair pair in _triggers) {
            pair.Lower.FollowOwner();
            pair.Upper.FollowOwner();
        }
    }

    /// <summary>The corners ahead of the actor take in what its ranges now hold, the widest range first.</summary>
    void ExpandTrigger(bool incX, bool incZ) {
        for (int i = _triggers.Length - 1; i >= 0; i--) (incX ? _triggers[i].Upper : _triggers[i].Lower).ShuffleX(incX);
        for (int i = _triggers.Length - 1; i >= 0; i--) (incZ ? _triggers[i].Upper : _triggers[i].Lower).ShuffleZ(incZ);
    }

    /// <summary>The corners behind it let go of the rest, the narrowest range first.</summary>
    void shrinkTrigger(bool incX, bool incZ) {
        foreach (TriggerPair pair in _triggers) (incX ? pair.Lower : pair.Upper).ShuffleX(incX);
        foreach (TriggerPair pair in _triggers) (incZ ? pair.Lower : pair.Upper).ShuffleZ(incZ);
    }

    void UpdateLastPosition() {
        (OldX, OldZ) = (X, Z);
        _list.AlongX.SetCover(Index, Z, Z);
        foreach (TriggerPair pair in _triggers) {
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
    public void LinkTriggers(TriggerPair pair, float radius) {
        _list.AddBefore(this, pair.Lower);
        _list.AddAfter(this, pair.Upper);
        _list.AlongX.SetCover(pair.Lower.Index, float.NaN, float.NaN);
        _list.AlongX.SetCover(pair.Upper.Index, float.NaN, float.NaN);
        pair.Lower.setRadius(radius);
        pair.Upper.setRadius(radius);
        _triggers = [.. _triggers, pair];
        OnTriggersUpdated();
    }

    public void UnlinkTriggers(TriggerPair pair) {
        pair.Lower.RemoveFromList();
        pair.Upper.RemoveFromList();
        _triggers = [.. _triggers.Where(other => other != pair)];
    }

    /// <summary>A range has begun or changed its radius.</summary>
    public void OnTriggersUpdated() => Array.Sort(_triggers, static (a, b) => a.Upper.Radius.CompareTo(b.Upper.Radius));
}
