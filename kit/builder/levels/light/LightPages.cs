using Client.Stage;
using Engine.Graphics;

namespace Builder;

/// <summary>A picture of light in smaller and smaller levels, cut into pages that the game reads as it needs them.</summary>
static class LightPages {
    const int Page = 32, Fewest = 4;                    // pixels a side; pages a side of the coarsest level

    /// <summary>From RGBA pixels of a square whose sides are a power of two, the lowest row first.</summary>
    public static (TerrainLightmapDataHeader Header, byte[] File) Write(string name, int side, byte[] pixels) {
        int pages = side / Page;
        var header = new TerrainLightmapDataHeader {
            textureFormat = (int)TextureFormat.Rgba8, blockBytesPath = name, rawLMST = new(1, 1, 0, 0), platform = TerrainLightmapPlatform.Windows,
            realResolutionX = side, realResolutionY = side, paddingResolutionX = side, paddingResolutionY = side,
            fullPageCountX = pages, fullPageCountY = pages, fullBlockCountX = side, fullBlockCountY = side,
            blockSizeBytes = 4, blockWidth = 1, blockHeight = 1, blockCountX = side, blockCountY = side,
            pageBlockCountX = Page, pageBlockCountY = Page
        };
        using var file = new MemoryStream();
        for (; pages >= Fewest || header.MipMapCount == 0; pages /= 2, side /= 2) {
            if (header.MipMapCount > 0) pixels = TextureImporter.Half(side * 2, side * 2, pixels, false).Pixels;
            header.MipMapOffsets.Add((int)file.Length);
            header.MipMapCount++;
            for (int page = 0; page < pages * pages; page++)
                for (int row = 0; row < Page; row++) file.Write(pixels, ((page / pages * Page + row) * side + page % pages * Page) * 4, Page * 4);
        }
        return (header, file.ToArray());
    }
}
