namespace Client.Stage;

/// <summary>How one level of a page file is cut: blocks of a page, pages of the level.</summary>
public struct TerrainPageInfo { public int pageBlockCountX, pageBlockCountY, pageBlockCount, fullPageCountX, fullPageCountY, mipmapLevel; }
