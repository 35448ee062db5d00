/*
 * Reads pages one at a time out of a page file. The header turns level, page number and page size
 * into an offset, and the bytes view fills a buffer from there that successive calls share. ReInit
 * swaps header and view but leaves that buffer in place.
 */
namespace Client.Stage;

/// <summary>Finds pages in a page file.</summary>
public sealed class TerrainPageTextureViewer(TerrainLightmapDataHeader header, ITerrainBytesViewer terrainBytesViewer) {
    byte[] m_CacheViewBytes = [];                       // grows to the largest page

    public void ReInit(TerrainLightmapDataHeader next, ITerrainBytesViewer viewer) => (header, terrainBytesViewer) = (next, viewer);

    /// <summary>The bytes are good until the next call.</summary>
    public void GetPageData(int pageIndex, int mipmapLevel, in TerrainPageInfo terrainPageInfo, out byte[] bytes, out int usefulByteLength) {
        GetPageDataOffset(pageIndex, mipmapLevel, terrainPageInfo, out int sourceOffset, out usefulByteLength);
        EnsureDataSizeEnough(usefulByteLength);
        terrainBytesViewer.GetData(sourceOffset, 0, usefulByteLength, ref m_CacheViewBytes);
        bytes = m_CacheViewBytes;
    }

    public void GetPageDataOffset(int pageIndex, int mipmapLevel, in TerrainPageInfo terrainPageInfo, out int sourceOffset, out int pageByteSize) {
        pageByteSize = terrainPageInfo.pageBlockCount * header.blockSizeBytes;
        sourceOffset = header.GetPageOffset(mipmapLevel, pageIndex, pageByteSize);
    }

    /// <summary>
    /// Growing makes a fresh array, so the old contents are lost. It does not shrink: after a large
    /// page, a smaller one comes in an array longer than its usefulByteLength.
    /// </summary>
    public void EnsureDataSizeEnough(int size) { if (m_CacheViewBytes.Length < size) m_CacheViewBytes = new byte[size]; }
}
