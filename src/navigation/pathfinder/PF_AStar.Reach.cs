using Client.Scripts;
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

// Cells round the player that she gets to step by step.
public sealed partial class PF_AStar {
    /// <summary>Made with its array; scripts may give another one.</summary>
    public ReachableArea? m_kReachableArea;

    /// <summary>Rows of cells round the player: 1 within reach, -1 not, 0 never looked at.</summary>
    public void SetReachableAreaTable(LuaArrAccess kReachableArea) => (m_kReachableArea ??= new()).SetReachableAreaTable(kReachableArea);

    /// <summary>Looks anew, so many cells to each side; rows are as long as the largest radius needs.</summary>
    public void UpdateReachableArea(int iCurRadius, int iMaxRadius, float fPosX, float fPosY, float fPosZ) {
        if (m_kReachableArea == null) GS_Debug.LogError("ReachablerArea is Null");
        else m_kReachableArea.UpdateReachableArea(iCurRadius, iMaxRadius, fPosX, fPosY, fPosZ);
    }

    /// <summary>Whether one can step from a layer of a cell to another cell, and to which layer there.</summary>
    public bool IsReachable(IntVector2 kCurPos, IntVector2 kTargetPos, int iLayer, out int iNewLayer) {
        var here = GetGridDynamicData(kCurPos.X, kCurPos.Y, iLayer);
        foreach (int layer in (ReadOnlySpan<int>)[iLayer, iLayer + 1, iLayer - 1]) {
            if (!here.m_bUsing || layer < 0 || GetGridDynamicData(kTargetPos.X, kTargetPos.Y, layer) is not { Walkable: true } there) continue;
            if (!DynamicMapDataUtil.IsMeshYCanMove(here.MeshY, there.MeshY)) continue;
            iNewLayer = layer;
            return true;
        }
        iNewLayer = 0;
        return false;
    }
}
