using Engine;

namespace Client.Base;

/// <summary>The layers of the game, which content files, cameras and ray casts name.</summary>
public static class SceneLayers {
    // By number. Game code and saved masks rely on those up to 23; the free ones have no name.
    static readonly string[] names = [
        "Default", "TransparentFX", "Ignore Raycast", "", "Water", "UI", "Ground", "Obstruct", "Role", "RayCastObject", "MiniMapMesh", "RoleOutLine", "CutScene", "Hide", "RoleGfx", "UIParticle",
        "Terrain", "Npc", "Monster", "Player", "SceneFX", "PlayerOutline", "SceneObject", "Reflection", "NavMeshGround", "Faction1OutLine", "Faction2OutLine", "PreRender", "DynamicObstruct"
    ];

    /// <summary>Names them; before the first scene, and before content is checked.</summary>
    public static void Register() {
        for (int i = 0; i < names.Length; i++) Layers.SetName(i, names[i]);
        Layers.Unseen = Layers.Mask("Hide", "PreRender", "CutScene");
    }
}
