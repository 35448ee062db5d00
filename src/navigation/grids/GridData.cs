namespace Client.Navigation;

/// <summary>A layer of a cell while somebody asks for it, with what a search notes there.</summary>
public sealed class GridData {
    /// <summary>Says whether a layer can be walked on, with all that has changed since the map was made: column, row, layer.</summary>
    public static Func<int, int, int, bool>? isWalkableFunc;
    /// <summary>The height of what covers a layer, or <see cref="DynamicMapDataConst.INVALID_MESH_Y"/>; may be absent.</summary>
    public static Func<int, int, int, int>? getReplacerMeshY;

    /// <summary>The best way to here.</summary>
    public GridData? parent;
    /// <summary>The next one that the search is done with.</summary>
    public GridData? child;
    public bool isClose;
    public byte heightLayer, GridLevel;
    /// <summary>Costs of the search: the whole way as estimated, 0 while it isn't open, and the way to here.</summary>
    public int f, g;
    public int row, column;
    /// <summary>As the map has it, in hundredths of a metre.</summary>
    public int MeshY;
    public bool Walkable = true, IsFromPool;
    public ushort AreaData;
    public OtherLayerData[]? m_kOtherLayerDatas;

    public GridData() { }

    public GridData(int column, int row, byte gridLevel, bool walkable) =>
        (this.column, this.row, GridLevel, Walkable) = (column, row, gridLevel, walkable);

    public bool IsShootAble => GridLevel < 2;
    public bool IsWater => throw new NotImplementedException();

    public void SetData(int x, int z, int height, in GridNormalData gridNormalData) {
        (column, row, heightLayer) = (x, z, (byte)height);
        (GridLevel, Walkable, MeshY) = (gridNormalData.GridLevel, gridNormalData.Walkable, gridNormalData.MeshY);
    }

    public void CopyFrom(GridData other) {
        (heightLayer, GridLevel, Walkable, MeshY) = (other.heightLayer, other.GridLevel, other.Walkable, other.MeshY);
        (f, g, row, column) = (other.f, other.g, other.row, other.column);
        (parent, isClose, child) = (other.parent, other.isClose, other.child);
    }

    public void Reset() {
        f = g = MeshY = 0;
        row = column = heightLayer = GridLevel = 0;
        Walkable = isClose = false;
        parent = child = null;
    }

    public bool IsWalkAble() => isWalkableFunc!(column, row, heightLayer);

    /// <summary>The height to stand at now, in hundredths of a metre.</summary>
    public int GetMeshY() => getReplacerMeshY?.Invoke(column, row, heightLayer) is { } height and not DynamicMapDataConst.INVALID_MESH_Y ? height : MeshY;

    public void SetGridMeshY(int meshY) => MeshY = meshY;
    public int GetGridMeshY() => MeshY;

    public bool GetAreaFlag(AreaFlag flag) => IsMatchFlags((int)flag);
    public bool IsMatchFlags(int flags) => (AreaData & flags) == flags;

    public override string ToString() => $"pos:{column},{row} isClose:{isClose}, walkable:{Walkable}, meshY:{MeshY}";
}
