using Engine;
using Engine.Maths;

namespace Client.UI;

/// <summary>Puts each rectangle as low as it goes, and then to the left. It only grows when all are packed anew.</summary>
public sealed class BoxPacker_Skellan : BoxPackerBase {
    FreeRoom? _packer;
    int placed;

    /// <summary>The tallest first, which takes less room. Nothing can be added then.</summary>
    public bool sort;

    protected override BoxOperateResult? PackHandle(IReadOnlyList<Vector2Int> sizes) {
        var order = Enumerable.Range(0, sizes.Count).ToArray();
        if (sort) order = [.. order.OrderByDescending(i => sizes[i].Y).ThenByDescending(i => sizes[i].X)];
        FreeRoom? room = null;                          // the one in use stays when they don't fit
        if (PackInto([.. order.Select(i => sizes[i])],
            sheet => room = new(sheet.X + padding, sheet.Y + padding), size => Place(room!, size)) is not { } packed) return null;
        (_packer, placed) = (room, sizes.Count);
        var cells = new RectInt[sizes.Count];
        for (int i = 0; i < cells.Length; i++) cells[order[i]] = packed.rects[i];
        return packed with { rects = cells };
    }

    protected override BoxAddResult? AddHandle(Vector2Int size) {
        if (sort) {
            Log.Error("DynamicAtlas > 排序的 Skellan 目前不支持增量装箱");
            return null;
        }
        if (placed == count && Place(_packer ??= new(width + padding, height + padding), size) is { } cell) {
            placed++;
            return new(-1, cell);
        }
        Log.Error("DynamicAtlas > 非排序的 Skellan 目前不支持增量装箱");
        return null;
    }

    // The padding of the last ones may lie outside.
    RectInt? Place(FreeRoom room, Vector2Int size) =>
        room.Take(size.X + padding, size.Y + padding, static (at, _) => (long)at.Y << 32 | (uint)at.X) is { } taken ? new(taken.Position, size) : null;
}
