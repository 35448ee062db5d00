/*
 * Ties one area of interest to the two corner nodes that watch its square. Activation creates the
 * corners, routes their events to the area and gives them its radius; deactivation takes them out
 * again. A null lower corner means inactive, and both fields change together.
 */
namespace Kestrix.GameHost.AOI.Internal;

/// <summary>One area of interest in the lists. While it is active, two corners stand there for it.</summary>
sealed class CrossLinkedListAOINode(ActorNode owner, BaseAOI aoi) {
    RangeListTriggerNode? _lowerBound;
    RangeListTriggerNode? _upperBound;

    public void OnActive() {
        if (_lowerBound != null) return;
        _lowerBound = NewTrigger(true);
        _upperBound = NewTrigger(false);
        owner.AddRange(_lowerBound, _upperBound);
        OnRadiusChanged(aoi.Radius);
    }

    RangeListTriggerNode NewTrigger(bool isLower) {
        var trigger = new RangeListTriggerNode(owner, isLower);
        trigger.OnEnterAOI += aoi.OnActorEnterAOI;
        trigger.OnLeaveAOI += aoi.OnActorLeaveAOI;
        return trigger;
    }

    public void OnDeactive() {
        if (_lowerBound == null) return;
        owner.RemoveRange(_lowerBound, _upperBound!);
        _lowerBound = _upperBound = null;
    }

    /// <summary>
    /// Both corners need the new radius before the resize and keep the last one until it ends,
    /// because leaving is judged by the last radius and entering by the new one.
    /// </summary>
    public void OnRadiusChanged(float radius) {
        if (_lowerBound == null) return;
        _lowerBound.setRadius(radius);
        _upperBound!.setRadius(radius);
        owner.Resize(_lowerBound, radius);
        _lowerBound.UpdateLastRadius();
        _upperBound.UpdateLastRadius();
    }
}
