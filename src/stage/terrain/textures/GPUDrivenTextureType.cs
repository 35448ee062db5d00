namespace Vexmoor.GPUDrivenTerrain;

/// <summary>What a terrain uses a texture for.</summary>
public enum GPUDrivenTextureType { AtlasMipmaps, MinMaxHeightMipmap, SourceMseTextures, SourceNormalTextures, SourceTextures, Perisistent }
