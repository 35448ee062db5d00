using Engine.Maths;

namespace Client.UI;

/// <summary>What all packers share: the cells in the order of their numbers, and the size of the sheet.</summary>
public abstract class BoxPackerBase : IBoxPacker {
    protected readonly List<RectInt> _cells = [];

    public virtual int count => _cells.Count;
    public virtual int width { get; private set; } = (int)DynamicAtlasConst.MIN_SIZE_DEFAULT;
    public virtual int height { get; private set; } = (int)DynamicAtlasConst.MIN_SIZE_DEFAULT;
    public virtual ATLAS_SIZE minSize {
        get;
        set {
            field = value;
            if (_cells.Count == 0) (width, height) = ((int)value, (int)value);
        }
    } = DynamicAtlasConst.MIN_SIZE_DEFAULT;
    public virtual ATLAS_SIZE maxSize { get; set; } = DynamicAtlasConst.MAX_SIZE_DEFAULT;
    public virtual int padding { get; set; } = DynamicAtlasConst.PADDING_DEFAULT;

    /// <summary>A packer of this kind.</summary>
    public static IBoxPacker Create(BOX_PACKER_TYPE type) => type switch {
        BOX_PACKER_TYPE.Skellan => new BoxPacker_Skellan(),
        BOX_PACKER_TYPE.MAX_RECT => new BoxPacker_MaxRect(),
        BOX_PACKER_TYPE.GreedyCol => new BoxPacker_Greedy(true),
        BOX_PACKER_TYPE.GreedyRow => new BoxPacker_Greedy(false),
        BOX_PACKER_TYPE.Engine => new BoxPacker_Engine(),
        _ => throw new ArgumentOutOfRangeException(nameof(type), type, "No such packer")
    };

    public virtual RectInt? GetCellAt(int index) => (uint)index < (uint)_cells.Count ? _cells[index] : null;

    public virtual bool PackRects(IReadOnlyList<Vector2Int> sizes) {
        if (PackHandle(sizes) is not { } packed) return false;
        _cells.Clear();
        _cells.AddRange(packed.rects);
        (width, height) = (packed.width, packed.height);
        return true;
    }

    public virtual int AddRect(Vector2Int size) {
        if (AddHandle(size) is not { } added) return -1;
        if (added.rects != null) throw new NotImplementedException("添加时发生重排，暂不支持重映射");
        if (added.size is { } grown) (width, height) = (grown.X, grown.Y);
        int index = added.index < 0 ? _cells.Count : added.index;
        _cells.Insert(index, added.rect);
        return index;
    }

    public virtual bool RemoveRect(int index) {
        if ((uint)index >= (uint)_cells.Count || RemoveHandle(index) is not { } removed) return false;
        if (removed.rects != null) throw new NotImplementedException("删除时发生重排，暂不支持重映射");
        _cells.RemoveAt(index);
        if (removed.size is { } size) (width, height) = (size.X, size.Y);
        return true;
    }

    public virtual void ClearRects() => _cells.Clear();

    public virtual void Dispose() => _cells.Clear();

    /// <summary>Places all from the beginning; none when they don't fit the largest sheet.</summary>
    protected abstract BoxOperateResult? PackHandle(IReadOnlyList<Vector2Int> sizes);

    /// <summary>Finds a place beside those that are there.</summary>
    protected abstract BoxAddResult? AddHandle(Vector2Int size);

    protected virtual BoxRemoveResult? RemoveHandle(int index) => null;

    /// <summary>The sheets that a pack tries, from the smallest to the largest: each twice as large as the one before.</summary>
    protected IEnumerable<Vector2Int> Sheets() {
        for (Vector2Int? at = new((int)minSize, (int)minSize); at is { } size; at = Larger(size)) yield return size;
    }

    /// <summary>None when that would be larger than allowed.</summary>
    protected Vector2Int? Larger(Vector2Int size) {
        size = size.X == size.Y ? size with { X = size.X * 2 } : size with { Y = size.Y * 2 };
        return size.X <= (int)maxSize && size.Y <= (int)maxSize ? size : null;
    }

    /// <summary>Tries one sheet after another.</summary>
    protected BoxOperateResult? PackInto(IReadOnlyList<Vector2Int> sizes, Action<Vector2Int> begin, Func<Vector2Int, RectInt?> place) {
        var cells = new RectInt[sizes.Count];
        foreach (var sheet in Sheets()) {
            begin(sheet);
            int i = 0;
            for (; i < cells.Length && place(sizes[i]) is { } cell; i++) cells[i] = cell;
            if (i == cells.Length) return new(sheet.X, sheet.Y, cells);
        }
        return null;
    }
}
