namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Records with one id are one material for each lightmap and each way to be lit.</summary>
public readonly record struct MaterialKey(ulong MaterialID, int LightMapID, CustomLightingMode LightingMode);
