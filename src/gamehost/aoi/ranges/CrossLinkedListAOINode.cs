namespace Kestrix.GameHost.AOI.Internal;

/// <summary>One area of interest in the lists. While it is active, two corners stand there for it.</summary>
sealed class CrossLinkedListAOINode(RangeList list, ActorNode owner, BaseAOI aoi) {
    TriggerPair _bounds;
    bool _actived;

    /// <summary>The corners walk outwards from the owner, past all whom the range holds.</summary>
    public void OnActive() {
        if (_actived) return;
        _actived = true;
        _bounds = new TriggerPair(NewTrigger(true), NewTrigger(false));
        owner.LinkTriggers(aoi.ID, _bounds, aoi.Radius);
        _bounds.Upper.ShuffleXThenZ();
        _bounds.Lower.ShuffleXThenZ();
        _bounds.Upper.UpdateLast();
        _bounds.Lower.UpdateLast();
    }

    RangeListTriggerNode NewTrigger(bool isLower) {
        var trigger = new RangeListTriggerNode(list, owner, isLower);
        trigger.OnEnterAOI += aoi.OnActorEnterAOI;
        trigger.OnLeaveAOI += aoi.OnActorLeaveAOI;
        return trigger;
    }

    public void OnDeactive() {
        if (!_actived) return;
        _actived = false;
        owner.UnlinkTriggers(aoi.ID, _bounds);
    }

    public void OnRadiusChanged(float radius) {
        if (!_actived) return;
        _bounds.Lower.setRadius(radius);
        _bounds.Upper.setRadius(radius);
        _bounds.Lower.ShuffleXThenZ();
        _bounds.Upper.ShuffleXThenZ();
        _bounds.Upper.UpdateLast();
        _bounds.Lower.UpdateLast();
        owner.OnTriggersUpdated();
    }
}
