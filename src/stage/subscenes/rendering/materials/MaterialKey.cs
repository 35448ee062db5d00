namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Records with one id are one material for each lightmap and each way to be lit.</summary>
public readonly record struct MaterialKey(ulong MaterialID, int LightMapID, CustomLightingMode LightingMode) {
    /// <summary>Of one that nobody else gets any more: a number of its own.</summary>
    internal int Apart { get; init; }
}
