namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Where the light of a mesh comes from, apart from live lights.</summary>
public enum CustomLightingMode { NoLighting, LightMap, SHLighting }
