using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>
/// Finds who enters and leaves whose range with two sorted lists. A move costs a short step for each corner that is passed along an axis,
/// also of those who are far away on the other one: in a world four times as large and as dense, that is twice as many.
/// </summary>
sealed class CrossLinkedListAOIWorld : IAOIWorld {
    readonly RangeList _rangeList = new();

    public void UpdateActorPos(AOIActor actor, Vector3 pos) => NodeOf(actor).Move(pos);

    public void UpdateAoiRadius(AOIActor actor, BaseAOI aoi, float oldRadius, float radius) => NodeOf(aoi).OnRadiusChanged(radius);

    public void AttachActor(AOIActor actor) {
        var node = new ActorNode(_rangeList, actor);
        actor.ReferencedAOINode = node;
        node.Place(actor.Position);
    }

    public void DettachActor(AOIActor actor) {
        NodeOf(actor).Remove();
        actor.ReferencedAOINode = null;
    }

    public void AddAOI(AOIActor actor, BaseAOI aoi) => aoi.ReferencedAOINode = new CrossLinkedListAOINode(NodeOf(actor), aoi);

    public void RemoveAOI(AOIActor actor, BaseAOI aoi) { }

    public void ActiveAOI(AOIActor actor, BaseAOI aoi) => NodeOf(aoi).OnActive();

    public void DeactiveAOI(AOIActor actor, BaseAOI aoi) => NodeOf(aoi).OnDeactive();

    static ActorNode NodeOf(AOIActor actor) => (ActorNode)actor.ReferencedAOINode!;

    static CrossLinkedListAOINode NodeOf(BaseAOI aoi) => (CrossLinkedListAOINode)aoi.ReferencedAOINode!;
}
