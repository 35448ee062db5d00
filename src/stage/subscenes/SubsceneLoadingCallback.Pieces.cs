namespace Vexmoor.CustomScene.Runtime;

partial class SubsceneLoadingCallback {
    public static Action<Subscene>? OnSubsceneStartLoad;
    /// <summary>The data of a piece are read, or can't be; its resources come later.</summary>
    public static Action<Subscene, bool>? OnSubsceneLoaded;
    public static Action<Subscene>? OnSubsceneDisposed;
    public static Action? OnTerrainStartLoad;
    /// <summary>True when the file of the terrain has arrived.</summary>
    public static Action<bool>? OnTerrainLoaded;
    public static Action? OnTerrainDisposed;
}
