namespace Kestrix.GameHost.AOI.Internal;

delegate void AOINotify(AOIActor who);

/// <summary>
/// The lower or upper corner of a square range. When an actor and the corner pass each other, it decides from the positions before
/// and after the move whether the actor has come into the square or gone out. Of the corners passed in one move only one tells it.
/// </summary>
sealed class RangeListTriggerNode(ActorNode belong, bool isLowerTrigger) : RangeListNode(isLowerTrigger ? NodeOrder.LOWER_BOUND : NodeOrder.UPPER_BOUND) {
    readonly ActorNode belong_ = belong;
    readonly bool isLowerBound = isLowerTrigger;
    float radius_;
    float radiusLast_;

    public event AOINotify? OnEnterAOI;
    public event AOINotify? OnLeaveAOI;

    public void setRadius(float radius) => radius_ = radius;

    /// <summary>The resize is over: the next one starts from here.</summary>
    public void UpdateLastRadius() => radiusLast_ = radius_;

    /// <summary>Called when the actor was in the range along Z before the move.</summary>
    public void OnCrossedByX(ActorNode node, bool positiveCrossed) {
        if (node == belong_) return;
        if (positiveCrossed != isLowerBound) {
            if (node.WasInXRange(belong_.OldX, radiusLast_)) OnLeaveAOI?.Invoke(node.Actor);
        } else if (node.IsInXRange(belong_.X, radius_)) {
            TakeIn(node);
        }
    }

    /// <summary>Called when the actor is in the range along X by now.</summary>
    public void OnCrossedByZ(ActorNode node, bool positiveCrossed) {
        if (node == belong_) return;
        if (positiveCrossed == isLowerBound) TakeIn(node);
        else if (node.WasInXRange(belong_.OldX, radiusLast_) && node.WasInZRange(belong_.OldZ, radiusLast_)) OnLeaveAOI?.Invoke(node.Actor);
    }

    void TakeIn(ActorNode node) {
        if (node.IsInZRange(belong_.Z, radius_)) OnEnterAOI?.Invoke(node.Actor);
    }
}
