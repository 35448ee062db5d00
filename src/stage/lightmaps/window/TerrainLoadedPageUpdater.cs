/*
 * Holds the pages a moving window wants against those the texture has. Update goes from uv to
 * pixels, blocks and pages, then back to the uv of whole pages, and stores this as needed; the
 * loaded record changes in SyncLoadState. The two questions belong between these calls, since
 * after SyncLoadState both records are equal and both answers are false.
 */
using Engine.Maths;

namespace Client.Stage;

/// <summary>Knows which pages the window needs and which the texture has, and whether that is worth some work.</summary>
public sealed class TerrainLoadedPageUpdater(TerrainLightmapResolutionInfo resolutionInfo, TerrainPageInfo pageInfo, float minUpdateUV) {
    readonly RenderUVConverter m_RenderUVConverter = new(resolutionInfo);
    readonly PageRectGetter m_PageRectGetter = new(pageInfo);
    TerrainPageRectInfo m_HasLoadedPageRectInfo, m_NeedLoadPageRectInfo;

    public TerrainPageRectInfo HasLoadedPageRectInfo => m_HasLoadedPageRectInfo;
    public TerrainPageRectInfo NeedLoadPageRectInfo => m_NeedLoadPageRectInfo;
    public Rect loadUVRectInTerrainLightmap => m_NeedLoadPageRectInfo.loadedUVRectInRawLightmap;

    public void Update(Rect terrainUV) {
        var pixels = m_RenderUVConverter.ConvertUVRectInfoToRenderTextureRectInt(terrainUV);
        int width = resolutionInfo.blockWidth, height = resolutionInfo.blockHeight;
        // The start rounds down and the size up: with blocks of 4 pixels, an x of 10 becomes block
        // 2 and a width of 10 becomes (10 + 3) / 4 = 3 blocks.
        var blocks = new RectInt(pixels.X / width, pixels.Y / height, (pixels.Width + width - 1) / width, (pixels.Height + height - 1) / height);
        // -1 keeps the page info handed in; this getter has no header, so a level of 0 or more
        // would throw.
        var pages = m_PageRectGetter.GetPageRectInt(blocks, -1);
        m_NeedLoadPageRectInfo = new() {
            resolutionRect = pixels, blockRect = blocks, pageRect = pages,
            loadedUVRectInRawLightmap = m_PageRectGetter.GetPageRectInverseUV(pages, -1),
        };
    }

    /// <summary>The window has moved on by more than a little.</summary>
    public bool IsNeedLocalUpdate() =>
        HasMoved && !(MaxEdgeDistance(m_HasLoadedPageRectInfo.loadedUVRectInRawLightmap, m_NeedLoadPageRectInfo.loadedUVRectInRawLightmap) <= minUpdateUV);

    /// <summary>Nothing that is there can stay.</summary>
    public bool IsNeedFullUpdate() =>
        HasMoved && !IsHasUnion(m_HasLoadedPageRectInfo.loadedUVRectInRawLightmap, m_NeedLoadPageRectInfo.loadedUVRectInRawLightmap);

    bool HasMoved => m_HasLoadedPageRectInfo.IsValid && m_NeedLoadPageRectInfo.IsValid && m_HasLoadedPageRectInfo != m_NeedLoadPageRectInfo;

    /// <summary>
    /// The largest shift among the four edges: 0 to 0.5 against 0.25 to 0.75 gives 0.25. MathF.Max
    /// passes NaN on, and the negated comparison in IsNeedLocalUpdate then counts it as movement.
    /// </summary>
    public static float MaxEdgeDistance(Rect rectA, Rect rectB) =>
        MathF.Max(
            MathF.Max(MathF.Abs(rectA.X - rectB.X), MathF.Abs(rectA.X + rectA.Width - (rectB.X + rectB.Width))),
            MathF.Max(MathF.Abs(rectA.Y - rectB.Y), MathF.Abs(rectA.Y + rectA.Height - (rectB.Y + rectB.Height))));

    /// <summary>
    /// Touching edges count as overlap: 0 to 0.5 and 0.5 to 1 give true, so IsNeedFullUpdate stays
    /// false.
    /// </summary>
    public static bool IsHasUnion(Rect rectA, Rect rectB) =>
        !(rectA.X + rectA.Width < rectB.X || rectA.X > rectB.X + rectB.Width || rectA.Y + rectA.Height < rectB.Y || rectA.Y > rectB.Y + rectB.Height);

    /// <summary>The texture has what was needed.</summary>
    public void SyncLoadState() => m_HasLoadedPageRectInfo = m_NeedLoadPageRectInfo;
}
