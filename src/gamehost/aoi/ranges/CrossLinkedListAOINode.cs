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
        owner.LinkTriggers(_bounds, aoi.Radius);
        Shuffle(true);
    }

    /// <summary>The corners have moved outwards or inwards.</summary>
    void Shuffle(bool outwards) {
        _bounds.Upper.ShuffleX(outwards);
        _bounds.Upper.ShuffleZ(outwards);
        _bounds.Lower.ShuffleX(!outwards);
        _bounds.Lower.ShuffleZ(!outwards);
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
        owner.UnlinkTriggers(_bounds);
    }

    public void OnRadiusChanged(float oldRadius, float radius) {
        if (!_actived) return;
        _bounds.Lower.setRadius(radius);
        _bounds.Upper.setRadius(radius);
        Shuffle(radius > oldRadius);
        owner.OnTriggersUpdated();
    }
}
