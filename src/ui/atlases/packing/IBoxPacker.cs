using Engine.Maths;

namespace Client.UI;

/// <summary>Places rectangles on a sheet, which it makes as large as they need. What has a place keeps it until all are packed anew.</summary>
public interface IBoxPacker : IDisposable {
    int count { get; }
    int width { get; }
    int height { get; }
    ATLAS_SIZE minSize { get; set; }
    ATLAS_SIZE maxSize { get; set; }

    /// <summary>Free pixels between two cells.</summary>
    int padding { get; set; }

    /// <summary>None for a number that it hasn't given out.</summary>
    RectInt? GetCellAt(int index);

    /// <summary>Places all anew, in the order of the list. False: they don't fit, and everything is as before.</summary>
    bool PackRects(IReadOnlyList<Vector2Int> sizes);

    /// <summary>The number of the new cell; -1 when it doesn't fit.</summary>
    int AddRect(Vector2Int size);

    /// <summary>No packer can do that: false.</summary>
    bool RemoveRect(int index);

    /// <summary>Forgets the cells, not the room that they take: only a new pack gives that back.</summary>
    void ClearRects();
}

/// <summary>All cells of a new pack in the order of the request, and the size of the sheet.</summary>
public readonly record struct BoxOperateResult(int width, int height, IReadOnlyList<RectInt> rects);

/// <summary>One more cell: where in the list it goes (-1 for the end), and the new size of the sheet if it has grown.</summary>
public readonly record struct BoxAddResult(int index, RectInt rect, Vector2Int? size = null, IReadOnlyList<RectInt>? rects = null);

/// <summary>One cell less.</summary>
public readonly record struct BoxRemoveResult(Vector2Int? size = null, IReadOnlyList<RectInt>? rects = null);
