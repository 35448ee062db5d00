using Engine.Graphics;

namespace Client.Tools;

/// <summary>Draws shapes in the world for developers. Only its camera is here yet.</summary>
public static class UT_DebugShapeDrawer {
    /// <summary>Lines turn towards it.</summary>
    public static Camera? m_kCamera;
}
