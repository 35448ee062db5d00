using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>
/// Finds who enters and leaves whose range with two sorted lists: a move costs one step for each neighbour that is passed, however
/// many actors there are.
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
