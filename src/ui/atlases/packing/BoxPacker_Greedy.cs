using Engine.Maths;

namespace Client.UI;

/// <summary>Divides the sheet into rows and columns again and again. The only one that grows while rectangles are added.</summary>
public sealed class BoxPacker_Greedy(bool colOrRow) : BoxPackerBase {
    readonly bool _colOrRow = colOrRow;                 // a column first, else a row
    GreedyPackerArea? _packer;

    protected override BoxOperateResult? PackHandle(IReadOnlyList<Vector2Int> sizes) {
        GreedyPackerArea? root = null;                  // the one in use stays when they don't fit
        var packed = PackInto(sizes, sheet => {
            root?.Release(true);
            root = Root(sheet);
        }, size => Place(root!, size));
        if (packed == null) root?.Release(true);
        else {
            _packer?.Release(true);
            _packer = root;
        }
        return packed;
    }

    protected override BoxAddResult? AddHandle(Vector2Int size) {
        var root = _packer ??= Root(new((int)minSize, (int)minSize));
        var before = root.rect;
        while (true) {
            if (Place(root, size) is { } cell) return new(-1, cell, root.rect.Size == new Vector2Int(width, height) ? null : root.rect.Size);
            if (Larger(root.rect.Size) is not { } larger) break;
            Resize(root, new(default, larger));
        }
        Resize(root, before);                           // or later cells would lie outside of the texture
        return null;
    }

    GreedyPackerArea Root(Vector2Int size) => _colOrRow ? GreedyPackerCol.Create(0, 0, size.X, size.Y) : GreedyPackerRow.Create(0, 0, size.X, size.Y);

    RectInt? Place(GreedyPackerArea root, Vector2Int size) =>
        root.Insert(size.X + padding, size.Y + padding) is { } area ? new(area.rect.Position, size) : null;

    static void Resize(GreedyPackerArea root, RectInt rect) {
        root.Resize(rect);
        root.UpdateColsOrRows();
    }

    public override void Dispose() {
        base.Dispose();
        _packer?.Release(true);
        _packer = null;
    }
}
