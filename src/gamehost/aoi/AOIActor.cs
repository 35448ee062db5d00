using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>
/// Something with a place in a world. It sees another while at least one of its areas of interest holds that one and lets it be
/// seen. Both keep a note of it, so that either may leave.
/// </summary>
public sealed class AOIActor {
    /// <summary>The area that holds whom the actor follows. No other may have its name.</summary>
    public const string FOLLOWEE_AOI_ID = "__followee_aoi__";

    bool _inWorld;
    uint _usingAOIMasks = AOIWorld.s_FolloweeMask;
    readonly Dictionary<string, BaseAOI> _aoiDict = [];
    readonly Dictionary<AOIActor, ActorAOIReference> _aoiActors = InnerPool.s_AOIReferenceDictPool.Rent() ?? [];
    readonly Dictionary<AOIActor, ActorAOIReference> _aoiObservers = InnerPool.s_AOIReferenceDictPool.Rent() ?? [];
    readonly AOIWorld _aoiWorld;
    readonly int hash;
    Vector3 _pos;
    Vector3 _cachedPos;
    bool _dirtyPos;

    internal AOIActor(AOIWorld world, string id, Vector3 pos, bool isPrivate, object? userData) {
        (_aoiWorld, ActorID, IsPrivateActor, UserData) = (world, id, isPrivate, userData);
        _pos = _cachedPos = pos;
        hash = id.GetHashCode();
    }

    public string ActorID { get; }

    /// <summary>Taken from the id once: actors are looked up by themselves all the time.</summary>
    public override int GetHashCode() => hash;

    /// <summary>Stands in no range list: it is seen only by those who follow it.</summary>
    public bool IsPrivateActor { get; }

    /// <summary>Given to filters.</summary>
    public object? UserData { get; set; }

    public Vector3 Position => _pos;

    internal object? ReferencedAOINode { get; set; }

    internal bool HasPendingPos => _dirtyPos;

    internal void EnterAOIWorld() {
        if (IsPrivateActor) return;
        _inWorld = true;
        _aoiWorld.Implementation.AttachActor(this);
    }

    /// <summary>Whoever saw the actor no longer does, and it sees nobody.</summary>
    internal void LeaveAOIWorld() {
        _dirtyPos = false;
        foreach (AOIActor observer in _aoiObservers.Keys) observer.Forget(this);
        _aoiObservers.Clear();
        foreach ((AOIActor subject, ActorAOIReference reference) in _aoiActors) {
            subject._aoiObservers.Remove(this);
            if (reference.VisibleSets != 0) _aoiWorld.Notify(ActorID, subject.ActorID, false);
        }
        _aoiActors.Clear();
        foreach (BaseAOI aoi in _aoiDict.Values) {
            aoi.Deactive();
            aoi.Dispose();
        }
        _aoiDict.Clear();
        if (!_inWorld) return;
        _inWorld = false;
        _aoiWorld.Implementation.DettachActor(this);
    }

    void Forget(AOIActor leaver) {
        if (_aoiActors.Remove(leaver, out ActorAOIReference reference) && reference.VisibleSets != 0) _aoiWorld.Notify(ActorID, leaver.ActorID, false);
        if ((reference.AOISets & AOIWorld.s_FolloweeMask) != 0) ((FollowerAOI)_aoiDict[FOLLOWEE_AOI_ID]).Forget(leaver);
    }

    internal void Dispose() {
        InnerPool.s_AOIReferenceDictPool.Return(_aoiActors);
        InnerPool.s_AOIReferenceDictPool.Return(_aoiObservers);
    }

    /// <summary>False when the actor stays where it was.</summary>
    internal bool Move(Vector3 pos) {
        _dirtyPos = false;
        if (pos == _pos || IsPrivateActor) return false;
        _pos = pos;
        _aoiWorld.Implementation.UpdateActorPos(this, pos);
        return true;
    }

    internal void MarkPosChanged(Vector3 pos) => (_cachedPos, _dirtyPos) = (pos, true);

    internal void ApplyPosChange() {
        if (_dirtyPos) Move(_cachedPos);
    }

    internal void AddAOI(string aid, AOISettings settings) {
        if (IsPrivateActor) return;
        if (float.IsNaN(settings.Radius)) settings.Radius = 0;
        if (aid == FOLLOWEE_AOI_ID || _aoiDict.ContainsKey(aid)) throw new InvalidOperationException($"duplicated aoi-{aid} add to actor[{ActorID}]");
        var aoi = new BaseAOI(_aoiWorld, this, aid, settings) { AOIMask = AllocateAOIMask() };
        _aoiDict.Add(aid, aoi);
        _aoiWorld.Implementation.AddAOI(this, aoi);
        aoi.Active();
    }

    internal void RemoveAOI(string aid) {
        if (GetAOI(aid) is not { } aoi) return;
        _aoiDict.Remove(aid);
        aoi.Deactive();
        aoi.Dispose();
        ReleaseAOIMask(aoi.AOIMask);
    }

    /// <summary>None for the one that holds whom the actor follows: it has neither radius nor end.</summary>
    internal BaseAOI? GetAOI(string aid) => aid == FOLLOWEE_AOI_ID ? null : _aoiDict.GetValueOrDefault(aid);

    internal void SetAOIRadius(string aid, float radius) => GetAOI(aid)?.SetRadius(radius);

    internal void AddFollowee(AOIActor actor) {
        if (!_aoiDict.TryGetValue(FOLLOWEE_AOI_ID, out BaseAOI? aoi)) {
            _aoiDict.Add(FOLLOWEE_AOI_ID, aoi = new FollowerAOI(_aoiWorld, this));
            aoi.Active();
        }
        ((FollowerAOI)aoi).Follow(actor);
    }

    internal void RemoveFollowee(AOIActor actor) => (_aoiDict.GetValueOrDefault(FOLLOWEE_AOI_ID) as FollowerAOI)?.Unfollow(actor);

    internal uint AllocateAOIMask() {
        uint mask = ~_usingAOIMasks & (_usingAOIMasks + 1);
        if (mask == 0) throw new InvalidOperationException($"actor[{ActorID}] has 31 areas of interest, more there can't be");
        _usingAOIMasks |= mask;
        return mask;
    }

    internal void ReleaseAOIMask(uint mask) => _usingAOIMasks &= ~mask;

    /// <summary>One of the actor's areas now holds the subject.</summary>
    internal void Gain(BaseAOI aoi, AOIActor subject) {
        bool accepted = aoi.Filter(new AOIFilterParam(subject.Position, subject.ActorID, subject.UserData));
        ref ActorAOIReference reference = ref CollectionsMarshal.GetValueRefOrAddDefault(_aoiActors, subject, out _);
        reference.IncludeAOIMask(aoi.AOIMask);
        if (accepted) {
            if (reference.VisibleSets == 0) _aoiWorld.Notify(ActorID, subject.ActorID, true);
            reference.IncludeVisibleMask(aoi.AOIMask);
        }
        ref ActorAOIReference observer = ref CollectionsMarshal.GetValueRefOrAddDefault(subject._aoiObservers, this, out _);
        observer.IncludeAOIMask(aoi.AOIMask);
    }

    /// <summary>One of the actor's areas no longer holds the subject.</summary>
    internal void Lose(BaseAOI aoi, AOIActor subject) {
        ref ActorAOIReference reference = ref CollectionsMarshal.GetValueRefOrNullRef(_aoiActors, subject);
        if (Unsafe.IsNullRef(ref reference))
            throw new InvalidOperationException($"actor aoi reference not found, actor id = {subject.ActorID}, aoi = {aoi.ID}");
        Lose(aoi, subject, ref reference);
    }

    /// <summary>The area ends, and with it all that only it showed.</summary>
    internal void LoseAll(BaseAOI aoi) {
        // Removing an entry doesn't disturb the walk.
        foreach (AOIActor subject in _aoiActors.Keys) {
            ref ActorAOIReference reference = ref CollectionsMarshal.GetValueRefOrNullRef(_aoiActors, subject);
            if ((reference.AOISets & aoi.AOIMask) != 0) Lose(aoi, subject, ref reference);
        }
    }

    void Lose(BaseAOI aoi, AOIActor subject, ref ActorAOIReference reference) {
        bool wasVisible = reference.VisibleSets != 0;
        reference.ExcludeAOIMask(aoi.AOIMask);
        reference.ExcludeVisibleMask(aoi.AOIMask);
        bool isVisible = reference.VisibleSets != 0;
        if (reference.AOISets == 0) _aoiActors.Remove(subject);
        if (wasVisible && !isVisible) _aoiWorld.Notify(ActorID, subject.ActorID, false);

        ref ActorAOIReference observer = ref CollectionsMarshal.GetValueRefOrNullRef(subject._aoiObservers, this);
        if (Unsafe.IsNullRef(ref observer)) throw new InvalidOperationException($"observer aoi not found, actorid = {ActorID}, aoi = {aoi.ID}");
        observer.ExcludeAOIMask(aoi.AOIMask);
        if (observer.AOISets == 0) subject._aoiObservers.Remove(this);
    }
}
