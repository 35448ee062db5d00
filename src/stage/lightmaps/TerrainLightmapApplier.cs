/*
 * Passes a set's light on to its loader, and the loader's textures and areas to listeners while it
 * is dirty; the caller clears that state once all appliers have told theirs.
 */
using Engine;

namespace Client.Stage;

/// <summary>Tells others what a loader has.</summary>
public sealed class TerrainLightmapApplier(ITerrainLightmapVTLoader? vtLoader) {
    public event TerrainLightmapAction? OnLightmapApply;

    public void ApplyLightmapData(TerrainLightmapInfo lightmapInfo) => vtLoader?.ApplyLightmapInfo(lightmapInfo);

    public void ApplyToTerrainLightmap() {
        if (vtLoader is { IsDirty: true })
            OnLightmapApply.Each(one => one(vtLoader.GetLightmapTexture(), vtLoader.GetShadowmaskTexture(),
                vtLoader.GetLightmapScaleOffset(), vtLoader.GetTerrainLoadedUV()));
    }
}
