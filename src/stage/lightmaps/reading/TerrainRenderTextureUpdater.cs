using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Brings pages out of a page file into a texture, in which places repeat: a page always has the same one.</summary>
public sealed class TerrainRenderTextureUpdater(TerrainPageInfo pageInfo) : IDisposable {
    readonly TerrainMMapDataViewer m_TerrainBytesViewer = new();
    TerrainLightmapDataHeader? m_Header;
    TerrainPageTextureViewer? m_TerrainPageTextureViewer;

    /// <summary>Its file is open.</summary>
    public bool IsReady => m_TerrainBytesViewer.IsReady;

    /// <summary>From now on pages come from the file of this header.</summary>
    public void ApplyHeader(TerrainLightmapDataHeader header) {
        m_Header = header;
        m_TerrainBytesViewer.SetViewBytePath(Path.GetFileName(header.blockBytesPath.Replace('\\', '/')).ToLowerInvariant());
        if (m_TerrainPageTextureViewer == null) m_TerrainPageTextureViewer = new(header, m_TerrainBytesViewer);
        else m_TerrainPageTextureViewer.ReInit(header, m_TerrainBytesViewer);
    }

    /// <summary>Puts the pages of the new part where those of the old one lie, on any thread. Gives the pixels that are to be sent to the GPU.</summary>
    public RectInt BuildByteCopyInfos(Texture2D renderTexture, in TerrainPageRectInfo oldRectInfo, in TerrainPageRectInfo newRectInfo) {
        if (!oldRectInfo.IsValid || !newRectInfo.IsValid || m_Header is not { } header) return default;
        int blocksX = renderTexture.Width / header.blockWidth, pagesX = blocksX / pageInfo.pageBlockCountX;
        int pagesY = renderTexture.Height / header.blockHeight / pageInfo.pageBlockCountY;
        var (target, sample) = (oldRectInfo.pageRect, newRectInfo.pageRect);
        int tx = target.XMin % pagesX, ty = target.YMin % pagesY, sx = sample.XMin, sy = sample.YMin, w = target.Width, h = target.Height;
        ClampBlock(ref tx, ref sx, ref w, pagesX, pageInfo.fullPageCountX);
        ClampBlock(ref ty, ref sy, ref h, pagesY, pageInfo.fullPageCountY);
        if (w < 1 || h < 1) return default;
        int page = header.blockSizeBytes * pageInfo.pageBlockCountX, row = header.blockSizeBytes * blocksX;
        for (int r = 0; r < h; r++)
            for (int c = 0; c < w; c++) {
                m_TerrainPageTextureViewer!.GetPageData((sy + r) * pageInfo.fullPageCountX + sx + c, pageInfo.mipmapLevel, pageInfo, out var bytes, out _);
                try {
                    CopyPageDataToHandle(bytes, renderTexture.Pixels.Span, (tx + c) * page + (ty + r) * pageInfo.pageBlockCountY * row, page, row);
                } catch (ArgumentException e) {
                    throw new InvalidDataException("UpdateRenderTexture: " + e.Message, e);
                }
            }
        int width = pageInfo.pageBlockCountX * header.blockWidth, height = pageInfo.pageBlockCountY * header.blockHeight;
        return new(tx * width, ty * height, w * width, h * height);
    }

    void CopyPageDataToHandle(byte[] page, Span<byte> texture, int targetOffset, int rowByteLengthInPage, int rowByteLengthInTexture) {
        for (int i = 0; i < pageInfo.pageBlockCountY; i++)
            page.AsSpan(i * rowByteLengthInPage, rowByteLengthInPage).CopyTo(texture[(targetOffset + i * rowByteLengthInTexture)..]);
    }

    // What lies outside of the texture or of the level is left out.
    static void ClampBlock(ref int target, ref int sample, ref int count, int targetCount, int sampleCount) {
        LeftClamp(ref target, ref sample, ref count);
        LeftClamp(ref sample, ref target, ref count);
        count = Math.Min(count, Math.Min(targetCount - target, sampleCount - sample));
    }

    static void LeftClamp(ref int start, ref int other, ref int count) {
        if (start >= 0) return;
        (other, count, start) = (other - start, count + start, 0);
    }

    public void Dispose() => m_TerrainBytesViewer.Dispose();
}
