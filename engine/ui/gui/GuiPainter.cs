/*
 * Collects rectangles and text while the GUI's drawing pass runs, then draws them in the order
 * they came. Picture and Text build their shape in the shared scratch mesh, and Append copies it
 * into the shared lists, using the matrix and clip that Gui has at that moment. Runs mark where
 * texture, material or clip change, and Draw makes each one a part of a single mesh. Clear has to
 * come before a new picture is gathered, or the last one is drawn again beneath it.
 */
using System.Runtime.InteropServices;
using Engine.Graphics;

namespace Engine.UI;

/// <summary>Gathers the picture of the developer GUI, and draws it over everything else.</summary>
static class GuiPainter {
    /// <summary>
    /// Triangles that share texture, material and clip. Only the start is kept: a run ends where
    /// the next one begins, the last at the end of the triangle list.
    /// </summary>
    struct Run { public Texture? Texture; public Material Material; public Rect? Clip; public int First; }

    static readonly UIMesh scratch = new();
    static readonly List<Run> runs = [];
    static readonly List<Vector3> positions = [];
    static readonly List<Colour32> colours = [];
    static readonly List<Vector4> uv0 = [], uv1 = [];
    static readonly List<int> triangles = [];
    /// <summary>
    /// One for each run index, kept for later pictures: Draw adds to them, and Clear leaves them
    /// alone.
    /// </summary>
    static readonly List<ShaderValues> values = [];
    static readonly ValueName mainTexture = "_MainTex";
    static Mesh? mesh;

    public static void Clear() {
        runs.Clear();
        positions.Clear();
        colours.Clear();
        uv0.Clear();
        uv1.Clear();
        triangles.Clear();
    }

    public static void Forget() {
        Clear();
        values.Clear();
        mesh.DestroyNow();
        mesh = null;
    }

    /// <summary>A picture over a rectangle, whose border keeps its size.</summary>
    public static void Picture(Rect place, Texture? texture, Colour colour, Padding? border = null) {
        if (place.Width <= 0 || place.Height <= 0 || colour.A <= 0) return;
        scratch.Clear();
        var up = Up(place);
        if (border == null || texture == null) scratch.AddQuad(up, colour, new(0, 0, 1, 1));
        else {
            // Borders that don't fit shrink by one factor for both axes, so corners keep their
            // shape. With 7 + 7 pixels of border in a width of 10 it is 10 / 14, about 0.71: each
            // side gets 5 and nothing is left for the middle. The loop below skips such empty
            // cells.
            float shrink = Math.Min(1, Math.Min(up.Width / Math.Max(1, border.Both(0)), up.Height / Math.Max(1, border.Both(1))));
            ReadOnlySpan<float> x = [up.X, up.X + border.Left * shrink, up.XMax - border.Right * shrink, up.XMax];
            ReadOnlySpan<float> y = [up.Y, up.Y + border.Bottom * shrink, up.YMax - border.Top * shrink, up.YMax];
            float w = texture.Width, h = texture.Height;
            // Taken from the unshrunk border: a shrunken corner still shows its whole part of the
            // texture.
            ReadOnlySpan<float> u = [0, border.Left / w, 1 - border.Right / w, 1], v = [0, border.Bottom / h, 1 - border.Top / h, 1];
            for (int row = 0; row < 3; row++)
                for (int column = 0; column < 3; column++)
                    if (x[column + 1] > x[column] && y[row + 1] > y[row])
                        scratch.AddQuad(Rect.Between(x[column], y[row], x[column + 1], y[row + 1]),
                            colour, Rect.Between(u[column], v[row], u[column + 1], v[row + 1]));
        }
        Append(texture, Graphic.DefaultMaterial);
    }

    /// <summary>A text that is laid out, in a box.</summary>
    public static void Text(TextLayout layout, Rect box, GuiStyle style, Colour colour, TextCaret? caret = null) {
        if (colour.A <= 0) return;
        // Splits the nine-way alignment into two flags, column by remainder and row by quotient. A
        // value of 5 gives 1 << 2 = 4 across and 256 << 1 = 512 for the height.
        var across = (TextAlign)(1 << (int)style.Align % 3);
        layout.Arrange(box.Width, across | (TextAlign)(256 << (int)style.Align / 3));
        scratch.Clear();
        var up = Up(box);
        // On whole pixels letters are sharpest.
        up.Position = new(MathF.Round(up.X), MathF.Round(up.Y));
        var font = style.Font ?? BuiltInFonts.Default;
        new TextPainter(layout, scratch) { Corner = new(up.X, up.YMax), Box = up.Size, Area = up, Colour = colour, Caret = caret }.Fill(font);
        Append(font.Atlas, font.Material);
    }

    // GUI places count from the top, meshes from below: here the height above the upper edge, so below zero.
    static Rect Up(Rect place) => new(place.X, -place.YMax, place.Width, place.Height);

    /// <summary>
    /// Moves the scratch mesh into the lists. Its indices count from its own first vertex, so they
    /// are raised by the number of vertices that were there before.
    /// </summary>
    static void Append(Texture? texture, Material material) {
        scratch.Finish();
        int first = positions.Count;
        var matrix = Gui.Matrix;
        foreach (ref readonly var v in CollectionsMarshal.AsSpan(scratch.Vertices)) {
            // Undoes the flip of Up, as the matrix works with y going down; the next line flips
            // again, now against the screen. Without a matrix, an upper edge at 10 is -10 in
            // scratch, 10 here and 590 on a screen 600 high.
            var at = matrix.Point(new(v.Position.X, -v.Position.Y, v.Position.Z));
            positions.Add(new(at.X, Screen.Height - at.Y, 0));
            colours.Add(v.Colour);
            uv0.Add(v.UV0);
            uv1.Add(v.UV1);
        }
        foreach (ref readonly var part in CollectionsMarshal.AsSpan(scratch.Parts)) {
            if (part.EndIndex == part.FirstIndex) continue;
            var run = new Run {
                Texture = part.IsOwn ? texture : part.Texture, Material = part.Material ?? material,
                Clip = Gui.ClipOnScreen, First = triangles.Count,
            };
            // Compared with the last run only. Joining an earlier one with the same texture would
            // draw this part beneath what came in between.
            if (runs.Count == 0 || runs[^1].Texture != run.Texture || runs[^1].Material != run.Material || runs[^1].Clip != run.Clip) runs.Add(run);
            for (int i = part.FirstIndex; i < part.EndIndex; i++) triangles.Add(scratch.Triangles[i] + first);
        }
    }

    public static void Draw() {
        if (runs.Count == 0) return;
        if (!mesh.Alive()) mesh = new() { Name = "GUI" };
        mesh.Set<Vector3>(VertexData.Position, CollectionsMarshal.AsSpan(positions));
        mesh.Set<Colour32>(VertexData.Colour, CollectionsMarshal.AsSpan(colours));
        mesh.Set<Vector4>(VertexData.Uv0, CollectionsMarshal.AsSpan(uv0));
        mesh.Set<Vector4>(VertexData.Uv1, CollectionsMarshal.AsSpan(uv1));
        // Grows at least twofold, so that a slowly growing GUI doesn't resize it each time: 4 runs
        // with 3 parts give 6. Parts beyond the runs are emptied below.
        if (mesh.PartCount < runs.Count) mesh.PartCount = Math.Max(runs.Count, mesh.PartCount * 2);
        // All before the first draw: what is left of the last picture may point to vertices that are gone.
        for (int r = 0; r < mesh.PartCount; r++)
            if (r < runs.Count || mesh.IndexCount(r) > 0) {
                int end = r + 1 < runs.Count ? runs[r + 1].First : triangles.Count;
                mesh.SetIndices(r < runs.Count ? CollectionsMarshal.AsSpan(triangles)[runs[r].First..end] : default, r);
            }
        using var list = CommandList.Take("GUI");
        list.SetTarget(RenderTexture.Screen);
        // One unit is one pixel from the lower left, which is how Append left the positions.
        list.SetCamera(Matrix4.Identity, Matrix4.Orthographic(0, Screen.Width, 0, Screen.Height, -1, 1));
        list.ClearTarget(null);
        for (int r = 0; r < runs.Count; r++) {
            if (values.Count == r) values.Add(new());
            values[r].SetTexture(mainTexture, runs[r].Texture);
            list.Draw(mesh, Matrix4.Identity, runs[r].Material, r, 0, runs[r].Texture == null ? null : values[r], new() { Clip = runs[r].Clip });
        }
        list.Run();
    }
}
