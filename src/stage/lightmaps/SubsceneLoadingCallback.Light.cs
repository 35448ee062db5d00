namespace Vexmoor.CustomScene.Runtime;

partial class SubsceneLoadingCallback {
    /// <summary>The first time that light falls on the terrain.</summary>
    public static Action? OnTerrainLightmapsLoaded;
}
