namespace Client.Stage;

/// <summary>The numbers of the layers that cameras are switched for.</summary>
public static class CA_CameraLayer {
    public const int
        DefaultLayer = 0, TransparentFXLayer = 1, IgnoreRaycastLayer = 2, WaterLayer = 4, UILayer = 5, GroundLayer = 6,
        ObstructLayer = 7, RoleLayer = 8, RayCastObjectLayer = 9, MiniMapMeshLayer = 10, RoleOutLineLayer = 11,
        RoleGfx = 14, UIParticle = 15, Terrain = 16, Npc = 17, Monster = 18, Player = 19,
        SceneFX = 20, PlayerOutline = 21, SceneObject = 22, Reflection = 23;

    /// <summary>The mask with all of them.</summary>
    public const int EverythingLayer = -1;
}
