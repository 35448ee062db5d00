namespace Vexmoor.CustomScene.Runtime;

/// <summary>Through these a game follows how its world loads.</summary>
public static partial class SubsceneLoadingCallback {
    /// <summary>The first time that light falls on the terrain.</summary>
    public static Action? OnTerrainLightmapsLoaded;
}
