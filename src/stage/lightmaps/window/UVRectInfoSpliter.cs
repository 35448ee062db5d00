/*
 * Splits a pair of target and sample into at most four jobs where the target crosses a multiple of
 * the texture's page count. TerrainRenderTextureUpdater wraps the start of a target into the
 * texture but leaves out what runs past the edge, so a job that crosses it would lose pages. The
 * pieces gather over several calls of AddSplitUVRectInfo until Clear.
 */
using Vexmoor.Base;

namespace Client.Stage;

public interface IUVRectInfoSpliter {
    void Clear();
    void AddSplitUVRectInfo(in TerrainPageRectInfo rawTargetRectInfo, in TerrainPageRectInfo rawSampleRectInfo);
    List<UVScrollJobInfo> GetMergedJobInfos();
}

/// <summary>Cuts jobs where the texture begins anew, so that each fills one piece of it.</summary>
public sealed class UVRectInfoSpliter(int pageCountXInTexture, int pageCountYInTexture) : IUVRectInfoSpliter {
    readonly List<UVScrollJobInfo> m_UVScrollJobInfos = [];
    readonly int[] m_CacheGridX = new int[3], m_CacheGridY = new int[3];

    /// <summary>
    /// Empties the very list that GetMergedJobInfos gave out and returns its jobs to the pool, so
    /// be done with them first.
    /// </summary>
    public void Clear() {
        foreach (var job in m_UVScrollJobInfos) HObjectPool<UVScrollJobInfo>.Push(job);
        m_UVScrollJobInfos.Clear();
    }

    public List<UVScrollJobInfo> GetMergedJobInfos() => m_UVScrollJobInfos;

    public void AddSplitUVRectInfo(in TerrainPageRectInfo rawTargetRectInfo, in TerrainPageRectInfo rawSampleRectInfo) {
        if (!rawTargetRectInfo.IsValid || !rawSampleRectInfo.IsValid) return;
        var (target, sample) = (rawTargetRectInfo.pageRect, rawSampleRectInfo.pageRect);
        Cut(m_CacheGridX, target.XMin, target.XMax, pageCountXInTexture);
        Cut(m_CacheGridY, target.YMin, target.YMax, pageCountYInTexture);
        for (int i = 0; i < 2; i++)
            for (int j = 0; j < 2; j++) {
                // The sample is cut at the same distance from its start as the target, so both
                // pieces keep the same size.
                int x = m_CacheGridX[i], y = m_CacheGridY[j], width = m_CacheGridX[i + 1] - x, height = m_CacheGridY[j + 1] - y;
                if (width > 0 && height > 0)
                    AddUVScrollJobInfo(new() { pageRect = new(x, y, width, height) },
                        new() { pageRect = new(sample.XMin + x - target.XMin, sample.YMin + y - target.YMin, width, height) });
            }
    }

    void AddUVScrollJobInfo(in TerrainPageRectInfo target, in TerrainPageRectInfo sample) {
        var job = HObjectPool<UVScrollJobInfo>.Pop();
        (job.targetRectInfo, job.sampleRectInfo) = (target, sample);
        m_UVScrollJobInfos.Add(job);
    }

    /// <summary>
    /// With 8 pages, 6 to 12 is cut at 8 into 2 and 4 pages, while 1 to 4 gives 1, 4, 4 and an
    /// empty second piece. Floor matters below zero: from -3 the border is 0, where integer
    /// division would give 8. One cut is enough while the range is no longer than the texture.
    /// </summary>
    static void Cut(int[] grid, int from, int to, int pages) {
        grid[0] = from;
        grid[1] = Math.Min(pages * ((int)Math.Floor((double)from / pages) + 1), to);
        grid[2] = to;
    }
}
