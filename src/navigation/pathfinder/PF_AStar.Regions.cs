/*
 * Floods the walkable ground of layer 0 and numbers its pieces, so that asking whether two cells
 * hang together takes two lookups instead of a search. MarkCantArriveRegion drops the earlier
 * numbers, floods from the centre, and then starts another flood at each walkable cell of the
 * rectangle that no flood has seen. The visited bits serve only while it marks and are given back
 * at its end, while the numbers stay in m_kRegionDict.
 */
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

// Pieces of ground that hang together, by number. 0 is where the centre lies, and whatever was never looked at.
public sealed partial class PF_AStar {
    /// <summary>
    /// Diagonal steps count, so two cells that touch only at a corner lie on one piece.
    /// </summary>
    static readonly (int X, int Z)[] m_kEightDirArr = [(0, 1), (1, 1), (1, 0), (1, -1), (0, -1), (-1, -1), (-1, 0), (-1, 1)];

    readonly Dictionary<int, int> m_kRegionDict = new(1024);
    readonly Queue<int> m_kRegionIndexQueue = new(1024);
    byte[]? m_kVisitBitArr;                             // a bit for each cell
    /// <summary>
    /// The bytes in use are kept apart from the length of the array, and clearing goes by them.
    /// </summary>
    int m_iVisitArrSize;
    ushort m_iVisitWidth, m_iVisitHeight;

    /// <summary>
    /// Numbers the ground in a rectangle that can't be reached from a centre, so that <see cref="CanArriveTo"/> needs no search. With an end of 0 it
    /// reaches to those of the map.
    /// </summary>
    public void MarkCantArriveRegion(int centerX, int centerZ, int startX, int startZ, int endX, int endZ, int startRegionIndex) {
        if (m_kMapInfo == null) {
            GS_Debug.LogError("MarkCantArriveRegion mapInfo is null! startX:{0}, startZ:{1}", startX, startZ);
            return;
        }
        AllocVisitArr();
        // The factory takes buffers back for further use, so old bits are wiped before the first
        // cell is marked.
        ClearVisitedArr();
        ClearRegionDict();
        // One end of 0 opens both. The next line brings them back to the map: with a corner at 100
        // and 512 columns, x stops before 612.
        if (endX == 0 || endZ == 0) endX = endZ = int.MaxValue;
        (endX, endZ) = (Math.Min(endX, corner.X + m_kMapInfo.ColumnCount), Math.Min(endZ, corner.Z + m_kMapInfo.RowCount));
        // A blocked centre still counts if a neighbour can be walked on. Then the next piece gets
        // 1; otherwise the numbering starts at 0 with the first piece found.
        int regions = SetVisited(centerX, centerZ) && (StartRegion(centerX, centerZ, 0) || IsWalkableXZHeight(centerX, centerZ, 0)) ? 1 : 0;
        // The rectangle bounds only where floods start; a flood itself follows its piece beyond
        // it. Cells outside the map count as visited and are passed over.
        for (int x = startX; x < endX; x++)
            for (int z = startZ; z < endZ; z++) if (!IsVisited(x, z) && SetVisited(x, z) && IsWalkableXZHeight(x, z, 0)) StartRegion(x, z, regions++);
        FreeVisitArr();
    }

    // Whether it leads anywhere.
    bool StartRegion(int x, int z, int region) {
        int key = BuildRegionIndexKey(x, z), visited = 0;
        // Number 0 isn't stored, because a missing key already reads as 0.
        if (region > 0) m_kRegionDict[key] = region;
        m_kRegionIndexQueue.Enqueue(key);
        return RegionQueueBFS(region, ref visited);
    }

    internal bool RegionQueueBFS(int regionCounter, ref int visitedCount) {
        while (m_kRegionIndexQueue.TryDequeue(out int at)) {
            GetRegionKeyInfo(at, out int x, out int z);
            foreach (var (dx, dz) in m_kEightDirArr) {
                // The cell is marked before its ground is tested, so a blocked cell is tested
                // once, not again from each neighbour.
                if (IsVisited(x + dx, z + dz) || !SetVisited(x + dx, z + dz) || !IsWalkableXZHeight(x + dx, z + dz, 0)) continue;
                int key = BuildRegionIndexKey(x + dx, z + dz);
                m_kRegionIndexQueue.Enqueue(key);
                if (regionCounter != 0) m_kRegionDict.TryAdd(key, regionCounter);
                visitedCount++;
            }
        }
        return visitedCount > 0;
    }

    /// <summary>Both cells lie on one piece of ground, as far as anybody has looked.</summary>
    public bool CanArriveTo(int startX, int startZ, int endX, int endZ) => m_kRegionDict.Count == 0 || GetRegion(startX, startZ) == GetRegion(endX, endZ);

    internal bool IsWalkableAndCanArriveTo(int startX, int startZ, int startHeightLayer, int endX, int endZ, int endHeightLayer) =>
        IsWalkableXZHeight(endX, endZ, endHeightLayer) && CanArriveTo(startX, startZ, endX, endZ);

    public int GetRegion(int x, int z) => m_kRegionDict.GetValueOrDefault(BuildRegionIndexKey(x, z));

    public void ClearRegionDict() => m_kRegionDict.Clear();

    /// <summary>
    /// Column above, row in the low 16 bits: column 3 and row 5 give 3 * 65536 + 5 = 196613.
    /// GetRegionKeyInfo shifts without sign, so columns from 32768 up come back positive.
    /// </summary>
    public int BuildRegionIndexKey(int x, int z) => x - corner.X << 16 | z - corner.Z & 0xFFFF;

    public void GetRegionKeyInfo(int regionKey, out int x, out int z) => (x, z) = ((regionKey >>> 16) + corner.X, (regionKey & 0xFFFF) + corner.Z);

    // ---- cells that were seen ----

    internal int BuildVisitedKey(int x, int z) => z - corner.Z + (x - corner.X) * m_iVisitHeight;

    internal void AllocVisitArr() {
        if (m_kVisitBitArr != null || m_kMapInfo == null) return;
        (m_iVisitWidth, m_iVisitHeight) = (m_kMapInfo.ColumnCount, m_kMapInfo.RowCount);
        // The product is taken as long, since two ushort sides can overflow an int. The extra byte
        // covers the remainder: 100 cells need 100 / 8 + 1 = 13 bytes.
        m_iVisitArrSize = (int)((long)m_iVisitWidth * m_iVisitHeight / 8 + 1);
        m_kVisitBitArr = MemoryBufferFactory.Instance.GetBufferSize(m_iVisitArrSize, MemoryTag.AStar);
    }

    internal void FreeVisitArr() {
        if (m_kVisitBitArr != null) MemoryBufferFactory.Instance.Recycle(m_kVisitBitArr, MemoryTag.AStar);
        (m_kVisitBitArr, m_iVisitArrSize, m_iVisitWidth, m_iVisitHeight) = (null, 0, 0, 0);
    }

    internal void ClearVisitedArr() => m_kVisitBitArr?.AsSpan(0, m_iVisitArrSize).Clear();

    /// <summary>
    /// Bits are filled from the top of each byte: key 10 is byte 1, bit 5. Both numbers are set
    /// even for a cell outside the map, where they may not be used.
    /// </summary>
    internal bool TryGetVisitParam(int x, int z, out int arrIndex, out int offsetIndex) {
        int key = BuildVisitedKey(x, z);
        (arrIndex, offsetIndex) = (key / 8, 7 - key % 8);
        return !IsPosInValid(x, z);
    }

    /// <summary>False outside the map.</summary>
    internal bool SetVisited(int x, int z) {
        AllocVisitArr();
        if (!TryGetVisitParam(x, z, out int index, out int bit)) return false;
        m_kVisitBitArr![index] |= (byte)(1 << bit);
        return true;
    }

    /// <summary>
    /// Outside the map counts as visited, which is what stops a flood at the edge.
    /// </summary>
    internal bool IsVisited(int x, int z) =>
        m_kVisitBitArr != null && (!TryGetVisitParam(x, z, out int index, out int bit) || (m_kVisitBitArr[index] & 1 << bit) != 0);
}
