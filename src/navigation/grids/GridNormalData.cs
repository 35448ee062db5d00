using System.Runtime.InteropServices;
using Vexmoor;

namespace Client.Navigation;

/// <summary>A cell, or one layer of it, as grid map files have it.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)]
public struct GridNormalData {
    const int WalkableBit = 0x80, LevelBits = 0x78, CornerBits = 7, NormalBit = 0x80, CountBits = 0x7F, MaxLevel = 15;

    /// <summary>What the second byte of a cell with one layer reads.</summary>
    internal const byte SingleLayer = NormalBit | 1;

    public byte BaseData, HeightCountOrHeightLayer;
    /// <summary>The height to stand at, in hundredths of a metre.</summary>
    public short MeshY;

    public readonly bool Walkable => (BaseData & WalkableBit) != 0;
    /// <summary>How strong an obstacle the cell is, from 0 to 15.</summary>
    public readonly byte GridLevel => (byte)((BaseData & LevelBits) >> 3);
    public readonly GridCornerType CornerType => (GridCornerType)(BaseData & CornerBits);

    /// <summary>This is the cell's own record, not that of one of several layers.</summary>
    public readonly bool IsNormalGrid => (HeightCountOrHeightLayer & NormalBit) != 0;
    /// <summary>Layers of the cell; with two or more each has a record of its own.</summary>
    public readonly int HeightCount => IsNormalGrid ? HeightCountOrHeightLayer & CountBits : 0;
    public readonly int HeightLayer => IsNormalGrid ? 0 : HeightCountOrHeightLayer;

    public static byte EncodeBaseData(bool walkable, int gridLevel, GridCornerType cornerType, float height) {
        if (gridLevel > MaxLevel) GS_Debug.LogError("gridLevel超过限制！ gridLevel:{0}, max:{1}", gridLevel, MaxLevel);
        return (byte)((walkable ? WalkableBit : 0) | gridLevel << 3 & LevelBits | (int)cornerType & CornerBits);
    }

    public void SetWalkable(bool walkable) => BaseData = (byte)(BaseData & ~WalkableBit | (walkable ? WalkableBit : 0));
    public void SetCornerType(GridCornerType type) => BaseData = (byte)(BaseData & ~CornerBits | (int)type & CornerBits);
    public void SetIsNormalGrid(bool isNormal) => HeightCountOrHeightLayer = (byte)(HeightCountOrHeightLayer & ~NormalBit | (isNormal ? NormalBit : 0));

    public void SetHeightLayer(int heightLayer) {
        if (heightLayer is < 0 or > CountBits) GS_Debug.LogError("heightLayer is too large! heightLayer:{0}, max is{1}", heightLayer, CountBits);
        else HeightCountOrHeightLayer = (byte)(HeightCountOrHeightLayer & NormalBit | heightLayer);
    }

    public void SetHeightCount(int heightCount) => SetHeightLayer(heightCount);

    public override readonly string ToString() =>
        $"Walkable:{Walkable}, MeshY:{MeshY}, GridLevel:{GridLevel}, CornerType:{CornerType}, "
        + $"isNormalGrid:{IsNormalGrid}, heightCount:{HeightCount}, heightLayer:{HeightLayer}";
}
