using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>For which devices a page file was made; its place in the arrays of headers.</summary>
public enum TerrainLightmapPlatform { Unknown = -1, Windows, Mobile, Max }

/// <summary>Where the light of a terrain lies, for one set: a page file with light and one with shadows, for each platform.</summary>
[Stored]
public sealed partial class TerrainLightmapInfo {
    public TerrainLightmapDataHeader?[]? lightmapDataHeader, shadowmaskDataHeader;

    public TerrainLightmapDataHeader? LightmapDataHeader => GetHeader(lightmapDataHeader);
    public TerrainLightmapDataHeader? ShadowmaskDataHeader => GetHeader(shadowmaskDataHeader);

    /// <summary>The one for this device; every desktop reads the same blocks.</summary>
    public static TerrainLightmapDataHeader? GetHeader(TerrainLightmapDataHeader?[]? headers) {
        int platform = (int)(App.Device.IsPhone ? TerrainLightmapPlatform.Mobile : TerrainLightmapPlatform.Windows);
        return platform < (headers?.Length ?? 0) ? headers![platform] : null;
    }
}
