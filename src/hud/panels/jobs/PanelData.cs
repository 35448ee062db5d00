using System.Numerics;

namespace HUDUber;

/// <summary>Where a panel is, as jobs know it.</summary>
public struct PanelData {
    public Vector3 m_kWorldPos;
    /// <summary>On the canvas, from its middle.</summary>
    public Vector2 m_kScreenPos;
    public Vector3 m_kClipSpacePos;
    public Vector2 m_kScale;
    /// <summary>Less than 1 while it gives way.</summary>
    internal float alpha;
    /// <summary>The same of its marks.</summary>
    internal float marksAlpha;
    public int m_iPriority;
    public bool m_bInScreen;
    public int m_iMeshUIID;
}
