using System.Numerics;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>
/// The geometry of a world. It tells each area, by <see cref="BaseAOI.OnActorEnterAOI"/> and <see cref="BaseAOI.OnActorLeaveAOI"/>,
/// once for each actor that a move, a placing or a new radius brings in or out. What ends, it ends in silence.
/// </summary>
interface IAOIWorld {
    void UpdateActorPos(AOIActor actor, Vector3 pos);
    void UpdateAoiRadius(AOIActor actor, BaseAOI aoi, float oldRadius, float radius);
    void AttachActor(AOIActor actor);
    void DettachActor(AOIActor actor);
    void AddAOI(AOIActor actor, BaseAOI aoi);
    void RemoveAOI(AOIActor actor, BaseAOI aoi);
    void ActiveAOI(AOIActor actor, BaseAOI aoi);
    void DeactiveAOI(AOIActor actor, BaseAOI aoi);
}
