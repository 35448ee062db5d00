using System.Numerics;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Hud;

/// <summary>Something on a map.</summary>
public sealed partial class MapObjData : IRenewed {
    public MapObjType m_eMapObjType = MapObjType.None;
    /// <summary>It is where this is.</summary>
    public Transform? m_kTrans;
    /// <summary>Else it is here: x and z.</summary>
    public Vector2 m_kWorldPosition, m_kBigMapTextOffset;
    public Quaternion m_kRotation = Quaternion.Identity;
    /// <summary>Its name; only large maps show it.</summary>
    public string? m_kShowName;
    /// <summary>Its icon.</summary>
    public string? m_kSpriteName;
    public Vector2 m_kOriScale = Vector2.One, m_kScale = Vector2.One;
    public bool m_bActive = true, m_bScaleByMap;
    /// <summary>The part of the icon that is drawn: left, bottom, right, top, from 0 to 1.</summary>
    public Vector4 m_kUV = new(0, 0, 1, 1);
    public Vector4 m_kColor = Vector4.One;
    /// <summary>On a small map it stands at the edge when it is farther away.</summary>
    public bool m_bUltraVision;
    /// <summary>X: how far from the edge; 0 and 0: as usual.</summary>
    public Vector2 m_kUltraOffset;

    /// <summary>Where it is, as x and z. The last place is kept when what it follows goes.</summary>
    public Vector2 WorldPos {
        get {
            KeepPlace();
            return m_kWorldPosition;
        }
    }

    internal void KeepPlace() {
        if (!m_kTrans.Alive()) return;
        if (UT_PooledSceneNode.IsIdle(m_kTrans) || IsLeaving(m_kTrans)) m_kTrans = null;        // it may come back as somebody else
        else if (m_kTrans.Position is var at) m_kWorldPosition = new(at.X, at.Z);
    }

    // It goes at the end of this frame, and the icon may have been given another place since.
    static bool IsLeaving(Transform? place) {
        while (place != null && place.SceneObject.Stays()) place = place.Parent;
        return place != null;
    }

    public partial void Renew();
    public void Init() => Renew();
}
