using System.Runtime.InteropServices;
using Engine.Graphics;

namespace Engine.UI;

/// <summary>
/// The glyph atlas of a font. It begins low and grows upwards: places in it never move, but their share of its height changes.
/// </summary>
internal sealed class FontAtlas {
    // A strip for glyphs that are about equally high.
    struct Shelf { public int Y, Height, Used; }

    const int BarWidth = 4, BarHeight = 4, FirstRows = 1024;

    readonly List<Shelf> shelves = [];
    readonly int width, most, bakedRows;
    int height, top, growths;
    RectInt changed;
    Texture2D? texture;
    byte[]? baked;                                      // until the texture has them

    /// <summary>An atlas for letters of a size. What was drawn at build time are its lowest rows; new glyphs lie above them.</summary>
    public FontAtlas(int width, int height, float size, int margin, byte[]? baked = null) {
        (this.width, most, Margin, this.baked) = (width, height, margin, baked);
        int boxWidth = (int)(size * 0.5f), boxHeight = (int)(size * 0.76f);
        Box = new(BarWidth + margin, margin, boxWidth, boxHeight);
        bakedRows = baked == null ? 0 : Math.Min(baked.Length / width, height);
        this.height = Math.Min(height, Math.Max(FirstRows, bakedRows));
        Restart();
        Generation = 0;
    }

    /// <summary>Pixels around each glyph, in which the field goes on.</summary>
    public int Margin { get; }

    /// <summary>Rises when all but the baked part begins anew.</summary>
    public int Generation { get; private set; }

    /// <summary>Made when somebody needs it.</summary>
    public Texture2D Texture {
        get {
            if (texture.Alive()) return texture;
            texture = new(width, height, TextureFormat.R8, linear: true) { Name = "Font atlas", Filter = TextureFilter.Bilinear, Wrap = TextureWrap.Clamp };
            if (Gpu.IsPresent) {
                if (baked == null) DrawShapes(texture.Pixels.Span);
                else baked.AsSpan(0, bakedRows * width).CopyTo(texture.Pixels.Span);
            }
            baked = null;
            if (!Gpu.IsPresent) texture.DropPixels();
            return texture;
        }
    }

    public Vector2 TexelSize => new(1f / width, 1f / height);

    /// <summary>A straight bar from left to right with a margin above and below, for lines under and through a text.</summary>
    public Rect Bar => new(1f / width, 0, 1f / width, (2f * Margin + BarHeight) / height);

    /// <summary>How much higher the rectangle of a bar is than the bar itself.</summary>
    public float BarStretch => (2f * Margin + BarHeight) / BarHeight;

    /// <summary>The empty box that stands for a missing character.</summary>
    public RectInt Box { get; }

    /// <summary>Rises also when it has grown: whoever shows glyphs then asks for their places again.</summary>
    public int Version => Generation + growths;

    /// <summary>The rows in use.</summary>
    public int Top => top;

    /// <summary>Finds room for a glyph and its margin; false when there is none left.</summary>
    public bool Place(ref RectInt area) {
        int w = area.Width + 2 * Margin, h = area.Height + 2 * Margin, rounded = (h + 3) / 4 * 4;
        if (w > width) return false;
        int best = -1;
        var all = CollectionsMarshal.AsSpan(shelves);
        for (int i = 0; i < all.Length; i++)
            if (all[i].Height >= h && all[i].Used + w <= width && (best < 0 || all[i].Height < all[best].Height)) best = i;
        if ((best < 0 || all[best].Height > rounded + 4) && top + rounded <= most) {      // better a strip of its own than much waste
            best = shelves.Count;
            shelves.Add(new() { Y = top, Height = rounded });
            top += rounded;
            if (top > height) Grow();
        }
        if (best < 0) return false;
        ref var shelf = ref CollectionsMarshal.AsSpan(shelves)[best];
        (area.X, area.Y) = (shelf.Used + Margin, shelf.Y + Margin);
        shelf.Used += w;
        return true;
    }

    void Grow() {
        while (height < top) height = Math.Min(most, height * 2);
        growths++;
        if (texture.Alive()) texture.SetHeight(height);
    }

    /// <summary>Forgets all glyphs but the baked ones.</summary>
    public void Restart() {
        shelves.Clear();
        Generation++;
        if (bakedRows > 0) { top = bakedRows; return; }
        top = Box.Height + 2 * Margin;
        shelves.Add(new() { Height = top, Used = Box.X + Box.Width + Margin });
    }

    /// <summary>Takes a glyph with its margin; true when it is the first since the last <see cref="Upload"/>.</summary>
    public bool Take(RectInt area, ReadOnlySpan<byte> field) {
        var pixels = Texture.Pixels.Span;
        int x = area.X - Margin, y = area.Y - Margin, w = area.Width + 2 * Margin, h = area.Height + 2 * Margin;
        for (int row = 0; row < h; row++) field.Slice(row * w, w).CopyTo(pixels[((y + row) * width + x)..]);
        bool isFirst = changed.Height == 0;
        changed = isFirst ? new(x, y, w, h) : Around(changed, new(x, y, w, h));
        return isFirst;
    }

    /// <summary>Brings what has changed to the GPU: at once, since many small parts take it much longer.</summary>
    public void Upload() {
        Texture.Upload(changed);
        changed = default;
    }

    static RectInt Around(RectInt a, RectInt b) {
        int x = Math.Min(a.X, b.X), y = Math.Min(a.Y, b.Y);
        return new(x, y, Math.Max(a.XMax, b.XMax) - x, Math.Max(a.YMax, b.YMax) - y);
    }

    /// <summary>Glyphs that are still being drawn for it come too late.</summary>
    public void Release() {
        Generation++;
        texture.DestroyNow();
    }

    /// <summary>Draws bar and box into the pixels of an atlas.</summary>
    public void DrawShapes(Span<byte> pixels) {
        for (int y = 0; y < 2 * Margin + BarHeight; y++)
            pixels.Slice(y * width, BarWidth).Fill(Level(BarHeight / 2f - Math.Abs(y + 0.5f - Margin - BarHeight / 2f)));
        float line = Math.Max(1, Box.Height * 0.04f);   // half as thick as it is drawn
        for (int y = -Margin; y < Box.Height + Margin; y++)
            for (int x = -Margin; x < Box.Width + Margin; x++) {
                float away = Math.Max(Math.Abs(x + 0.5f - Box.Width / 2f) - Box.Width / 2f, Math.Abs(y + 0.5f - Box.Height / 2f) - Box.Height / 2f) + line;
                pixels[(Box.Y + y) * width + Box.X + x] = Level(line - Math.Abs(away));
            }
    }

    byte Level(float inside) => (byte)Math.Clamp(128.5f + inside * 128 / Margin, 0, 255);
}
