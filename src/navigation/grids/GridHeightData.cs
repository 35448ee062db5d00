using System.Runtime.InteropServices;

namespace Client.Navigation;

/// <summary>One layer of a cell that has several, as grid map files have it. Those of a block are sorted by x, z and layer.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)]
public struct GridHeightData : IComparable<GridHeightData> {
    public GridNormalData NormalData;
    public ushort X, Z;

    public readonly int CompareTo(GridHeightData other) => CompareTo(other.X, other.Z, other.NormalData.HeightLayer);

    internal readonly int CompareTo(int x, int z, int layer) => X != x ? X - x : Z != z ? Z - z : NormalData.HeightLayer - layer;

    public override readonly string ToString() => $"x:{X}, z:{Z}, height:{NormalData.HeightLayer}, normalData:{NormalData}";
}
