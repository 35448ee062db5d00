namespace Kestrix.GameHost.AOI.Internal;

/// <summary>Holds the actors that its owner follows, wherever they are. It has no place in the geometry.</summary>
sealed class FollowerAOI : BaseAOI {
    static readonly AOISettings _emptyAOISettings = new() { Radius = 1 };

    readonly HashSet<AOIActor> _followees = InnerPool.s_ActorIdHashsetPool.Rent() ?? [];

    public FollowerAOI(AOIWorld world, AOIActor owner) : base(world, owner, AOIActor.FOLLOWEE_AOI_ID, _emptyAOISettings) => AOIMask = AOIWorld.s_FolloweeMask;

    public void Follow(AOIActor who) {
        if (_followees.Add(who)) OnActorEnterAOI(who);
    }

    public void Unfollow(AOIActor who) {
        if (_followees.Remove(who)) OnActorLeaveAOI(who);
    }

    /// <summary>The one that is followed has left the world; its owner has been told.</summary>
    public void Forget(AOIActor who) => _followees.Remove(who);

    public override void Dispose() {
        base.Dispose();
        _followees.Clear();
        InnerPool.s_ActorIdHashsetPool.Return(_followees);
    }

    protected override void OnActive() { }

    protected override void OnDeactive() { }
}
