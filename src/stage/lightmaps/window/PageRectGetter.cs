using Engine.Maths;

namespace Client.Stage;

/// <summary>With a level of 0 or more the pages of that level count, else those that are known.</summary>
public interface IPageRectGetter {
    RectInt GetPageRectInt(RectInt rect, int mipmapLevel);
    Rect GetPageRectInverseUV(RectInt rect, int mipmapLevel);
}

/// <summary>Goes from blocks to pages, and from pages to parts of the whole picture.</summary>
public sealed class PageRectGetter : IPageRectGetter {
    readonly TerrainLightmapDataHeader? m_Header;
    TerrainPageInfo m_PageInfo;

    public PageRectGetter(TerrainLightmapDataHeader header) => m_Header = header;
    public PageRectGetter(TerrainPageInfo pageInfo) => m_PageInfo = pageInfo;

    public RectInt GetPageRectInt(RectInt rect, int mipmapLevel) {
        Choose(mipmapLevel);
        return new(rect.X / m_PageInfo.pageBlockCountX, rect.Y / m_PageInfo.pageBlockCountY,
            rect.Width / m_PageInfo.pageBlockCountX, rect.Height / m_PageInfo.pageBlockCountY);
    }

    public Rect GetPageRectInverseUV(RectInt rect, int mipmapLevel) {
        Choose(mipmapLevel);
        float across = 1f / m_PageInfo.fullPageCountX, up = 1f / m_PageInfo.fullPageCountY;
        return new(rect.X * across, rect.Y * up, (rect.X + rect.Width) * across - rect.X * across, (rect.Y + rect.Height) * up - rect.Y * up);
    }

    void Choose(int mipmapLevel) {
        if (mipmapLevel >= 0) m_PageInfo = (m_Header ?? throw new InvalidOperationException("m_Header is null")).GetPageInfo(mipmapLevel);
    }
}
