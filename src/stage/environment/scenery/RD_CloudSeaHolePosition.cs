using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A hole in a sea of clouds.</summary>
public sealed partial class RD_CloudSeaHolePosition : Component {
    [Stored] float m_fRadius = 1, m_fAlpha = 1;
    [Stored] public Vector3 m_kOffset;

    public float Radius => m_fRadius;
    /// <summary>How clear it is.</summary>
    public float Alpha => m_fAlpha;
}
