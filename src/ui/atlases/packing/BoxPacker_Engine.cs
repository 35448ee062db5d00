/*
 * Packs by trying square sheets, each side twice the last, until SheetPacker fits all sizes, and
 * refuses every later AddRect.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>Lets the engine lay out a square sheet. Nothing can be added to it later.</summary>
public sealed class BoxPacker_Engine : BoxPackerBase {
    protected override BoxOperateResult? PackHandle(IReadOnlyList<Vector2Int> sizes) {
        var padded = new Vector2Int[sizes.Count];
        for (int i = 0; i < padded.Length; i++) padded[i] = sizes[i] + new Vector2Int(padding, padding);
        // From 256 to 1024 it tries 256, 512 and 1024; after that, null leaves the former cells in
        // place.
        for (int side = (int)minSize; side <= (int)maxSize; side *= 2) {
            if (SheetPacker.Fit(padded, side, side) is not { } places) continue;
            var cells = new RectInt[places.Length];
            // Padding only enlarges the room asked for; the cell keeps its own size.
            for (int i = 0; i < cells.Length; i++) cells[i] = new(places[i], sizes[i]);
            return new(side, side, cells);
        }
        return null;
    }

    protected override BoxAddResult? AddHandle(Vector2Int size) {
        Log.Error("DynamicAtlas > Engine 目前不支持增量装箱");
        return null;
    }
}
