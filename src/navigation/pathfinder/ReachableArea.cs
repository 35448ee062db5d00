/*
 * Floods outwards from the player's cell, breadth first, and marks the cells in the scripts'
 * array: 1 reached, -1 tried in vain, 0 not tried. UpdateReachableArea takes cells from the queue
 * and passes their neighbours to Try, which asks PF_AStar through IsReachable.
 * SetReachableAreaTable has to come first, as the search reads its own marks back from that array.
 */
using Client.Scripts;
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

/// <summary>Which cells round the player can be reached on foot, in an array of the scripts. Its own cells count from a corner of the square.</summary>
public sealed class ReachableArea {
    static readonly IntVector2[] Step = [new(-1, -1), new(0, -1), new(1, -1), new(-1, 0), new(1, 0), new(-1, 1), new(0, 1), new(1, 1)];
    /// <summary>
    /// Only the starting capacity; the queue grows beyond it.
    /// </summary>
    static readonly int QueueMaxSize = 500;

    readonly Queue<IntVector2> m_kQueue = new(QueueMaxSize);
    LuaArrAccess? m_kReachableAreaAccess;
    IntVector2 m_kPlayerPos, m_kCenterGrid;
    int m_iGridRadius, m_iCurCntPerRow, m_iMaxCntPerRow;
    /// <summary>
    /// The height layer on which each cell was reached. Old entries stay between runs, so only
    /// those of cells marked 1 count.
    /// </summary>
    int[,] m_kLayerMap = new int[0, 0];

    public void SetReachableAreaTable(LuaArrAccess luaArrAccess) => m_kReachableAreaAccess = luaArrAccess;

    /// <summary>
    /// iMaxRadius must not be below iCurRadius, as it sizes the rows and the layer map.
    /// </summary>
    public void UpdateReachableArea(int iCurRadius, int iMaxRadius, float fPosX, float fPosY, float fPosZ) {
        if (m_kReachableAreaAccess?.IsValid() != true) {             // which keeps what was seen
            GS_Debug.LogError((object)"UpdateReachableArea: m_kReachableAreaAccess is null! Please call SetReachableAreaTable first.");
            return;
        }
        (m_iGridRadius, m_iCurCntPerRow, m_iMaxCntPerRow) = (iCurRadius, 2 * iCurRadius + 1, 2 * iMaxRadius + 1);
        (m_kCenterGrid, m_kPlayerPos) = (new(iCurRadius, iCurRadius), IntVector2.Floor(fPosX, fPosZ));
        if (m_kLayerMap.GetLength(0) < m_iMaxCntPerRow) m_kLayerMap = new int[m_iMaxCntPerRow, m_iMaxCntPerRow];
        m_kLayerMap[iCurRadius, iCurRadius] = PF_AStar.Instance.GetHeightLayer(fPosX, fPosY, fPosZ);
        for (int x = 0; x < m_iCurCntPerRow; x++) for (int y = 0; y < m_iCurCntPerRow; y++) SetAutoAtkReachableHelper(x, y, 0);
        SetAutoAtkReachableHelper(m_kCenterGrid, 1);
        m_kQueue.Clear();
        foreach (var step in Step) Try(m_kCenterGrid, m_kCenterGrid + step);
        // For radius 10 the limit is 121: offset (10, 4) gives 116 and passes, (10, 5) gives 125
        // and does not.
        int most = (iCurRadius + 1) * (iCurRadius + 1);
        while (m_kQueue.TryDequeue(out var cell))
            foreach (var step in Step) {
                var next = cell + step;
                // A cell at -1 may still be reached from another side; one at 1 is skipped, or the
                // loop would not end.
                if (next.IsInRange(default, m_iCurCntPerRow) && (next - m_kCenterGrid).Square() <= most && GetAutoAtkReachableHelper(next) != 1)
                    Try(cell, next);
            }
    }

    void Try(IntVector2 from, IntVector2 to) {
        bool isReachable = IsReachable(from, to);
        SetAutoAtkReachableHelper(to, isReachable ? 1 : -1);
        if (isReachable) m_kQueue.Enqueue(to);
    }

    /// <summary>Whether one can step from one cell to the next.</summary>
    public bool IsReachable(IntVector2 kCurPos, IntVector2 kTargetPos) {
        // With the player in cell (100, 50) and radius 10 this is (90, 40), so own cell (12, 10)
        // is (102, 50).
        var corner = m_kPlayerPos - m_kCenterGrid;
        if (!PF_AStar.Instance.IsReachable(corner + kCurPos, corner + kTargetPos, m_kLayerMap[kCurPos.X, kCurPos.Y], out int layer)) return false;
        m_kLayerMap[kTargetPos.X, kTargetPos.Y] = layer;
        return true;
    }

    public void SetAutoAtkReachableHelper(IntVector2 kCurPos, int iResult) => SetAutoAtkReachableHelper(kCurPos.X, kCurPos.Y, iResult);
    /// <summary>
    /// Slots start at 1 and rows have the largest width: with iMaxRadius 2, cell (3, 1) is slot 1 +
    /// 3 + 5 = 9.
    /// </summary>
    public void SetAutoAtkReachableHelper(int x, int y, int iResult) => m_kReachableAreaAccess?.SetInt(1 + x + y * m_iMaxCntPerRow, iResult);
    public int GetAutoAtkReachableHelper(IntVector2 kCurPos) => m_kReachableAreaAccess?.GetInt(1 + kCurPos.X + kCurPos.Y * m_iMaxCntPerRow) ?? 0;
}
