using System.Numerics;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Hud;

/// <summary>A place on a map as scripts keep it, out of a pool.</summary>
public sealed partial class MapObjNode : IPool, IRenewed {
    public Transform? m_kTr;
    public Vector3 m_kWorldPos;
    public Vector2 m_kUltraOffset;
    public bool m_bUltraVision, m_bHaveTr;
    public int m_iMapId;

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
