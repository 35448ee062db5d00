/*
 * Adds the corners and triangles of an image to the mesh that Image.FillMesh passes in. Fill picks
 * the way, and all but the radial fan come down to Quad, which pairs a rectangle with a part of
 * the texture. Tiles and partial fills cut both by the same share, so the picture is cut off and
 * not squeezed. No state is kept between calls.
 */
using Engine.Graphics;

namespace Engine.UI;

/// <summary>Lays a sprite into a rectangle in all the ways that images know.</summary>
static class ImageShapes {
    const int MostTiles = 4096;

    public static void Fill(UIMesh mesh, Rect area, Colour32 colour, Sprite sprite, ImageKind kind, FillKind fill, float amount) {
        if (area.Width <= 0 || area.Height <= 0) return;
        bool hasBorder = sprite.Border != default;
        // Sliced without a border falls through to the plain quad. Tiled needs no border: the
        // outer cells are then empty and the middle one is the whole area.
        if (kind == ImageKind.Sliced && hasBorder) Slice(mesh, area, colour, sprite, false);
        else if (kind == ImageKind.Tiled) Slice(mesh, area, colour, sprite, true);
        else if (kind == ImageKind.Filled) FillPart(mesh, WithoutPadding(area, sprite), colour, sprite.OuterUV, fill, amount);
        else Quad(mesh, WithoutPadding(area, sprite), colour, sprite.OuterUV);
    }

    static void Quad(UIMesh mesh, Rect place, Colour32 colour, Vector4 uv) => mesh.AddQuad(place, colour, Rect.Between(uv.X, uv.Y, uv.Z, uv.W));

    // What was cut off the picture is empty in the rectangle too.
    static Rect WithoutPadding(Rect area, Sprite sprite) {
        if (sprite.Padding == default) return area;
        var size = sprite.UnitSize / sprite.Unit;
        // Scales the padding from the size of the sprite to that of the area: 10 of 100 on the
        // left leave 20 empty in a width of 200.
        var p = sprite.Padding * new Vector4(area.Width / size.X, area.Height / size.Y, area.Width / size.X, area.Height / size.Y);
        return Rect.Between(area.X + p.X, area.Y + p.Y, area.XMax - p.Z, area.YMax - p.W);
    }

    // Nine parts: the corners as they are, the rest stretched or repeated.
    static void Slice(UIMesh mesh, Rect area, Colour32 colour, Sprite sprite, bool tiled) {
        var border = sprite.Border * sprite.Unit;
        float across = border.X + border.Z, up = border.Y + border.W;   // a rectangle smaller than its borders shrinks them
        // Both sides shrink by the same factor: borders of 30 and 10 in a width of 20 become 15
        // and 5. The middle column is then 0 wide and is skipped below.
        if (across > area.Width) (border.X, border.Z) = (border.X * area.Width / across, border.Z * area.Width / across);
        if (up > area.Height) (border.Y, border.W) = (border.Y * area.Height / up, border.W * area.Height / up);

        Vector4 outer = sprite.OuterUV, inner = sprite.InnerUV;
        ReadOnlySpan<float> x = [area.X, area.X + border.X, area.XMax - border.Z, area.XMax], y = [area.Y, area.Y + border.Y, area.YMax - border.W, area.YMax];
        ReadOnlySpan<float> u = [outer.X, inner.X, inner.Z, outer.Z], v = [outer.Y, inner.Y, inner.W, outer.W];
        var tile = (sprite.Area.Size - new Vector2(sprite.Border.X + sprite.Border.Z, sprite.Border.Y + sprite.Border.W)) * sprite.Unit;
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++) {
                var place = Rect.Between(x[column], y[row], x[column + 1], y[row + 1]);
                if (place.Width <= 0 || place.Height <= 0) continue;
                var uv = new Vector4(u[column], v[row], u[column + 1], v[row + 1]);
                // Corners are drawn once. An edge repeats only along its length, since its tile
                // takes the cell's own size on the other axis.
                if (tiled && (row == 1 || column == 1))
                    Tile(mesh, place, colour, uv, new(column == 1 ? tile.X : place.Width, row == 1 ? tile.Y : place.Height));
                else Quad(mesh, place, colour, uv);
            }
    }

    // From the lower left; what doesn't fit is cut.
    static void Tile(UIMesh mesh, Rect area, Colour32 colour, Vector4 uv, Vector2 tile) {
        // A step of 0 would never end the loops below. Written as a negation, the test also turns
        // away NaN.
        if (!(tile.X > 0) || !(tile.Y > 0)) return;
        float count = MathF.Ceiling(area.Width / tile.X) * MathF.Ceiling(area.Height / tile.Y);
        // A place of 128 by 128 tiles has 16384, four times the limit, so the sides of a tile grow
        // by 2.02 and 64 by 64 remain.
        if (count > MostTiles) tile *= MathF.Sqrt(count / MostTiles) * 1.01f;           // tiny tiles on a large place: nobody can tell them apart
        // The small margin keeps rounding in the summed steps from adding a sliver at the end.
        for (float y = area.Y; y < area.YMax - 1e-3f; y += tile.Y)
            for (float x = area.X; x < area.XMax - 1e-3f; x += tile.X) {
                float width = Math.Min(tile.X, area.XMax - x), height = Math.Min(tile.Y, area.YMax - y);
                // Tiles of 40 in a width of 100 are 40, 40 and 20 wide, and the last takes the
                // left half of the texture part.
                Quad(mesh, new(x, y, width, height), colour, uv with { Z = uv.X + (uv.Z - uv.X) * width / tile.X, W = uv.Y + (uv.W - uv.Y) * height / tile.Y });
            }
    }

    static void FillPart(UIMesh mesh, Rect area, Colour32 colour, Vector4 uv, FillKind fill, float amount) {
        if (amount <= 0) return;
        if (amount >= 1) { Quad(mesh, area, colour, uv); return; }
        switch (fill) {
            case FillKind.Horizontal: Quad(mesh, area with { Width = area.Width * amount }, colour, uv with { Z = uv.X + (uv.Z - uv.X) * amount }); break;
            case FillKind.Vertical: Quad(mesh, area with { Height = area.Height * amount }, colour, uv with { W = uv.Y + (uv.W - uv.Y) * amount }); break;
            default: Fan(mesh, area, colour, uv, amount); break;
        }
    }

    // A fan round the middle, clockwise from the top, by way of the corners.
    static void Fan(UIMesh mesh, Rect area, Colour32 colour, Vector4 uv, float amount) {
        int middle = Corner(new(0.5f), mesh, area, colour, uv), last = Corner(new(0.5f, 1), mesh, area, colour, uv);
        ReadOnlySpan<Vector2> corners = [new(1, 1), new(1, 0), new(0, 0), new(0, 1)];
        // The corners lie at 1/8, 3/8, 5/8 and 7/8 of the turn, and only those already passed are
        // added. An amount of 0.5 passes two, the upper and the lower right.
        for (int i = 0; i < 4 && amount > 0.125f + i * 0.25f; i++) last = Next(mesh, middle, last, Corner(corners[i], mesh, area, colour, uv));
        var (sin, cos) = MathF.SinCos(amount * MathF.Tau);
        // Stretches the direction until its longer part is 0.5, which puts the end on the edge of
        // the unit square. An amount of 0.25 gives (0.5, 0), and with the middle added (1, 0.5),
        // halfway up the right side.
        var end = new Vector2(sin, cos) / (2 * Math.Max(MathF.Abs(sin), MathF.Abs(cos)));
        Next(mesh, middle, last, Corner(end + new Vector2(0.5f), mesh, area, colour, uv));

        static int Next(UIMesh mesh, int middle, int from, int to) { mesh.AddTriangle(middle, from, to); return to; }
    }

    /// <summary>
    /// One share of width and height sets both the place and the texture point, so the picture lies
    /// as it would in a full quad. The index returned is what the triangles refer to.
    /// </summary>
    static int Corner(Vector2 at, UIMesh mesh, Rect area, Colour32 colour, Vector4 uv) {
        mesh.Vertices.Add(mesh.At(area.X + area.Width * at.X, area.Y + area.Height * at.Y, colour, uv.X + (uv.Z - uv.X) * at.X, uv.Y + (uv.W - uv.Y) * at.Y));
        return mesh.Vertices.Count - 1;
    }
}
