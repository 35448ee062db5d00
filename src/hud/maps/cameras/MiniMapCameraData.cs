/*
 * Holds the camera values that MiniMapInfoText reads from a script or MM_MiniMapInfo takes from a
 * live camera.
 */
using System.Numerics;
using Engine;
using Engine.Maths;

namespace Client.Hud;

/// <summary>The camera that took the picture of a map.</summary>
[Stored]
public sealed partial class MiniMapCameraData {
    public int m_iCamPixelWidth = 1024, m_iCamPixelHeight = 1024;
    /// <summary>Its projection.</summary>
    public Matrix4 m_P;
    public Vector3 m_kCameraPos;
    public Quaternion m_kCameraRotation;
    public float m_fOrthographicSize, m_fAspect;

    /// <summary>
    /// Copies field by field, so a field added to the class has to be added on both sides here.
    /// </summary>
    public void CopyFrom(MiniMapCameraData other) =>
        (m_iCamPixelWidth, m_iCamPixelHeight, m_P, m_kCameraPos, m_kCameraRotation, m_fOrthographicSize, m_fAspect) =
        (other.m_iCamPixelWidth, other.m_iCamPixelHeight, other.m_P, other.m_kCameraPos, other.m_kCameraRotation, other.m_fOrthographicSize, other.m_fAspect);
}
