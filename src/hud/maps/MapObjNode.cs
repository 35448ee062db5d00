using System.Numerics;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Hud;

/// <summary>A place on a map as scripts keep it, out of a pool.</summary>
public sealed class MapObjNode : IPool {
    public Transform? m_kTr;
    public Vector3 m_kWorldPos;
    public Vector2 m_kUltraOffset;
    public bool m_bUltraVision, m_bHaveTr;
    public int m_iMapId;

    public void Revive() => (m_kTr, m_kWorldPos, m_kUltraOffset, m_bUltraVision, m_bHaveTr, m_iMapId) = (null, default, default, false, false, 0);
    public void Dispose() => m_kTr = null;
}
