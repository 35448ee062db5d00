/*
 * Turns a sprite, its middle and its size into rectangles with texture corners, and passes them to
 * the receiver. Add chooses by the type of the sprite: a Cell becomes one quad, and a grid is
 * split at its borders into three columns and three rows, whose empty cells are dropped. The
 * grid's points lie in one static array that all calls share, so only one thread may add at a
 * time, and AddRect must not start another grid.
 */
using System.Numerics;

namespace Client.Hud;

/// <summary>Takes the quads of a sprite.</summary>
public interface ISpriteQuads { void AddRect(Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax); }

/// <summary>Cuts sprites into quads: those with borders into up to nine, of which the outer ones keep their size.</summary>
static class SpriteQuads {
    /// <summary>
    /// Anything smaller counts as empty; this also keeps the division by the sprite's size in
    /// AddCell away from zero.
    /// </summary>
    public const float Least = 1e-6f;
    static readonly Vector2[] s_VertScratch = new Vector2[4];

    /// <summary>Adds a sprite around a place.</summary>
    public static void Add<T>(SpriteTypeData? sprite, Vector3 position, Vector2 size, bool isNoScale, ref T to) where T : struct, ISpriteQuads {
        if (sprite == null || !isNoScale && (size.X < Least || size.Y < Least)) return;
        var middle = new Vector2(position.X, position.Y);
        if (sprite.type == SpriteTypeData.Type.Cell) AddCell(sprite, middle, size, isNoScale, ref to);
        else if (sprite.type is SpriteTypeData.Type.Grid3Horizontal or SpriteTypeData.Type.Grid3Vertical or SpriteTypeData.Type.Grid9)
            AddGrid(sprite, middle, size, ref to);
        else MDebug.singleton.AddErrorLogF("unknown SpriteTypeData type:{0}", sprite.type);
    }

    /// <summary>Borders that fit into a size: where two of them don't, both shrink alike.</summary>
    public static Vector4 GetAdjustedBorders(Vector4 border, Vector2 size) {
        float across = border.X + border.Z, up = border.Y + border.W;
        // Borders of 30 and 10 in a width of 20 become 30 * 20 / 40 = 15 and 5. They then meet,
        // the middle column has no width, and AddGrid drops it.
        if (size.X <= across && across != 0) (border.X, border.Z) = (border.X * size.X / across, border.Z * size.X / across);
        if (size.Y <= up && up != 0) (border.Y, border.W) = (border.Y * size.Y / up, border.W * size.Y / up);
        return border;
    }

    static void AddCell<T>(SpriteTypeData sprite, Vector2 middle, Vector2 size, bool isNoScale, ref T to) where T : struct, ISpriteQuads {
        if (sprite.size.X < Least || sprite.size.Y < Least) return;
        if (isNoScale) size = sprite.size;
        // Padding grows with the sprite: one 40 wide with 4 of padding on the left, drawn 80 wide,
        // has a scale of 2 and starts 8 from the edge.
        Vector2 corner = middle - size * 0.5f, scale = size / sprite.size;
        var (min, max) = (new Vector2(sprite.padding.X, sprite.padding.Y), sprite.size - new Vector2(sprite.padding.Z, sprite.padding.W));
        to.AddRect(corner + min * scale, corner + max * scale, sprite.m_UVScratch[0], sprite.m_UVScratch[3]);
    }

    static void AddGrid<T>(SpriteTypeData sprite, Vector2 middle, Vector2 size, ref T to) where T : struct, ISpriteQuads {
        // Unlike in a cell, borders and padding stay in their own units here; only what lies
        // between the borders stretches.
        var b = GetAdjustedBorders(sprite.border, size);
        s_VertScratch[0] = new(sprite.padding.X, sprite.padding.Y);
        s_VertScratch[1] = new(b.X, b.Y);
        s_VertScratch[2] = size - new Vector2(b.Z, b.W);
        s_VertScratch[3] = size - new Vector2(sprite.padding.Z, sprite.padding.W);
        // Up to here the points count from the lower left corner; this moves them so that the
        // sprite lies around its middle.
        foreach (ref var point in s_VertScratch.AsSpan()) point += middle - size * 0.5f;
        for (int x = 0; x < 3; x++)
            for (int y = 0; y < 3; y++) {
                // Four points are enough for nine cells, as X comes from the column's point and Y
                // from the row's. The top left cell, x = 0 and y = 2, goes from (X0, Y2) to (X1,
                // Y3).
                Vector2 min = new(s_VertScratch[x].X, s_VertScratch[y].Y), max = new(s_VertScratch[x + 1].X, s_VertScratch[y + 1].Y);
                // Cells turned inside out are dropped too, as when the padding is larger than the
                // border.
                if (max.X - min.X > Least && max.Y - min.Y > Least)
                    to.AddRect(min, max, new(sprite.m_UVScratch[x].X, sprite.m_UVScratch[y].Y), new(sprite.m_UVScratch[x + 1].X, sprite.m_UVScratch[y + 1].Y));
            }
    }
}
