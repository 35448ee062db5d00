namespace Vexmoor.CustomScene.Runtime.Rendering;

public enum MeshRendererProxyState : byte {
    /// <summary>Not drawn: of a higher quality, or without a mesh.</summary>
    NotCreated,
    /// <summary>Its place is still being worked out.</summary>
    NotInitialized,
    Initialized
}
