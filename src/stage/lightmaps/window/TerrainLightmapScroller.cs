/*
 * Compares the window that was loaded with the one now wanted and lists jobs: the sample is what
 * to read, the target is whose places it takes. Process cuts the union of both windows along the
 * edges of their shared part, marks the cells as old, new or neither, and pairs opposite cells.
 * The grid arrays are scratch space that a later call overwrites, and the jobs come from a pool,
 * so one instance serves one caller at a time.
 */
using Engine.Maths;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>
/// Finds what a window that has moved needs. Both windows together fall into 3 x 3 parts with what they share in the middle: what only the new
/// one has lies across the middle from what only the old one had, and takes its place.
/// </summary>
public sealed class TerrainLightmapScroller {
    enum ERectState { NoChange, IsOldRect, IsNewRect }

    const int m_GridSize = 3, m_GridCount = m_GridSize * m_GridSize, m_CenterIndex = m_GridCount / 2;

    readonly TerrainPageRectInfo[] m_UVRectGridInfo = new TerrainPageRectInfo[m_GridCount];
    readonly ERectState[] rectDirtyState = new ERectState[m_GridCount];
    readonly int[] segX = new int[m_GridSize + 1], segY = new int[m_GridSize + 1];
    readonly List<UVScrollJobInfo> m_UVScrollJobInfoList = [];

    /// <summary>The jobs are good until the next call.</summary>
    public List<UVScrollJobInfo> Process(in TerrainPageRectInfo oldRectInfo, in TerrainPageRectInfo newRectInfo) {
        // The jobs go back to the pool before the list forgets them. It is the same list that the
        // last call gave out.
        foreach (var job in m_UVScrollJobInfoList) HObjectPool<UVScrollJobInfo>.Push(job);
        m_UVScrollJobInfoList.Clear();
        TerrainPageRectInfo union = oldRectInfo, shared = oldRectInfo;
        union.Union(newRectInfo);
        shared.Interaction(newRectInfo);
        // Without a shared part there is no middle to mirror across, so the whole new window is
        // read into its own places.
        if (!shared.IsValid) {
            Add(newRectInfo, newRectInfo);
            return m_UVScrollJobInfoList;
        }
        Cut(union.pageRect, shared.pageRect);
        for (int i = 0; i < m_GridCount; i++)
            rectDirtyState[i] = i == m_CenterIndex ? ERectState.NoChange : StateOf(m_UVRectGridInfo[i], oldRectInfo, newRectInfo);
        // If pages 0 to 4 on both axes become 1 to 5, the cuts are 0, 1, 4 and 5. Cell 0 is old
        // and cell 8 new, which makes a job; cells 2 and 6 lie in neither window and make none.
        // Opposite cells match in size as long as both windows do.
        for (int i = 0; i < m_CenterIndex; i++) {
            var (cell, opposite) = (m_UVRectGridInfo[i], m_UVRectGridInfo[m_GridCount - 1 - i]);
            if (rectDirtyState[i] == ERectState.IsOldRect) Add(cell, opposite);
            else if (rectDirtyState[i] == ERectState.IsNewRect) Add(opposite, cell);
        }
        return m_UVScrollJobInfoList;
    }

    void Cut(RectInt union, RectInt shared) {
        (segX[0], segX[1], segX[2], segX[3]) = (union.XMin, shared.XMin, shared.XMax, union.XMax);
        (segY[0], segY[1], segY[2], segY[3]) = (union.YMin, shared.YMin, shared.YMax, union.YMax);
        for (int y = 0; y < m_GridSize; y++)
            for (int x = 0; x < m_GridSize; x++) {
                var pages = new RectInt(segX[x], segY[y], segX[x + 1] - segX[x], segY[y + 1] - segY[y]);
                m_UVRectGridInfo[y * m_GridSize + x] = new() { pageRect = pages };
            }
    }

    static ERectState StateOf(in TerrainPageRectInfo cell, in TerrainPageRectInfo before, in TerrainPageRectInfo now) {
        if (!cell.IsValid) return ERectState.NoChange;
        bool isOld = cell.isInside(before), isNew = cell.isInside(now);
        return isOld == isNew ? ERectState.NoChange : isNew ? ERectState.IsNewRect : ERectState.IsOldRect;
    }

    void Add(in TerrainPageRectInfo target, in TerrainPageRectInfo sample) {
        var job = HObjectPool<UVScrollJobInfo>.Pop();
        (job.targetRectInfo, job.sampleRectInfo) = (target, sample);
        m_UVScrollJobInfoList.Add(job);
    }
}
