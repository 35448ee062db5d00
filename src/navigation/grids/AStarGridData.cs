/*
 * Packs one search node into unmanaged memory without padding, keeping the closed mark as a bit of
 * MixData and walkability inside the embedded GridNormalData.
 */
using System.Runtime.InteropServices;

namespace Client.Navigation;

/// <summary>A node of a search that lies in native memory.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)]
public struct AStarGridData {
    public byte Version, MixData;
    public ushort F, G, Row, Column;
    public GridNormalData GridNormalData;
    public long Child, Parent;

    public readonly bool IsClose => (MixData & DynamicMapDataConst.IS_CLOSE_MASK) != 0;
    public readonly bool IsWalkAble => GridNormalData.Walkable;

    /// <summary>
    /// Clears the mask's bits before setting them, so the other bits of MixData survive.
    /// </summary>
    public void SetClose(bool isClose) => MixData = (byte)(MixData & ~DynamicMapDataConst.IS_CLOSE_MASK | (isClose ? DynamicMapDataConst.IS_CLOSE_MASK : 0));
    public void SetWalkable(bool walkable) => GridNormalData.SetWalkable(walkable);
}
