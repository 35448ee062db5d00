using System.Numerics;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Keeps some of the stored light of a terrain in two textures.</summary>
public interface ITerrainLightmapVTLoader {
    TerrainLightmapLoadStrategyInfo GetLoadStrategyInfo();
    Texture2D? GetLightmapTexture();
    Texture2D? GetShadowmaskTexture();
    /// <summary>From places in the whole picture to places in the textures.</summary>
    Vector4 GetLightmapScaleOffset();
    /// <summary>The part of the picture that is there: its lower left and upper right corner.</summary>
    Vector4 GetTerrainLoadedUV();
    void ApplyLightmapInfo(TerrainLightmapInfo lightmapInfo);
    void Update(Vector3 position);
    /// <summary>Its files are open.</summary>
    bool IsInited { get; }
    /// <summary>Its pages are on their way.</summary>
    bool IsLoading { get; }
    /// <summary>The textures show something else than when this was last cleared.</summary>
    bool IsDirty { get; }
    void ClearDirtyState();
}
