using System.Numerics;

namespace Client.Stage;

/// <summary>What has become of one event in this play.</summary>
public class RD_Animation_Event_DynamicDataBase {
    public bool m_bIsTrigger;

    /// <summary>Its time has passed.</summary>
    internal bool IsOver;

    public virtual void Reset() => m_bIsTrigger = IsOver = false;
}

/// <summary>The same of an effect, with how it began.</summary>
public sealed class RD_Animation_Event_GfxDynamicData : RD_Animation_Event_DynamicDataBase {
    /// <summary>-1 while there is none.</summary>
    public long m_iGfxID = -1;
    public Vector3 m_kTranslate;
    public Quaternion m_kRotate = Quaternion.Identity;
    public float m_fScale = 1;

    public override void Reset() {
        base.Reset();
        (m_iGfxID, m_kTranslate, m_kRotate, m_fScale) = (-1, Vector3.Zero, Quaternion.Identity, 1);
    }
}
