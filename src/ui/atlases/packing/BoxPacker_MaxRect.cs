using Engine;
using Engine.Maths;

namespace Client.UI;

/// <summary>Puts each rectangle where the least room is left round it. It only grows when all are packed anew.</summary>
public sealed class BoxPacker_MaxRect : BoxPackerBase {
    FreeRoom? _packer;

    protected override BoxOperateResult? PackHandle(IReadOnlyList<Vector2Int> sizes) {
        FreeRoom? room = null;                          // the one in use stays when they don't fit
        var packed = PackInto(sizes, sheet => room = new(sheet.X, sheet.Y), size => Place(room!, size));
        if (packed != null) _packer = room;
        return packed;
    }

    protected override BoxAddResult? AddHandle(Vector2Int size) {
        if (Place(_packer ??= new((int)minSize, (int)minSize), size) is { } cell) return new(-1, cell);
        Log.Error("DynamicAtlas > MaxRect 目前不支持自动扩容的增量装箱");
        return null;
    }

    RectInt? Place(FreeRoom room, Vector2Int size) =>
        room.Take(size.X + padding, size.Y + padding, static (at, wanted) =>
            ((long)at.Width * at.Height - (long)wanted.X * wanted.Y << 16) + Math.Min(at.Width - wanted.X, at.Height - wanted.Y)) is { } taken
            ? new(taken.Position, size) : null;
}
