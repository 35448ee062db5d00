/*
 * Writes sprites as small JSON texts, either for a picture that keeps its own texture or for many
 * pictures packed into one atlas. Read turns the options of a picture into one Shape, or into one
 * for each of its parts. For an atlas, Cut decodes and trims each picture, SheetPacker finds the
 * places, and Draw copies the pixels into the shared sheet. The sprite texts and the list of
 * members are written in that same pass.
 */
using System.Runtime.InteropServices;
using System.Text.Json;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Makes sprites and atlases out of pictures, for the content builder. Faults are thrown as <see cref="ContentException"/>.</summary>
internal static class SpriteImporter {
    internal static readonly string[] AtlasNames = ["pictures", "letters", "plates", "size", "late"];
    internal static readonly string[] Names = ["border", "pivot", "pixelsPerUnit"];
    internal static readonly string[] PartNames = ["area", "border", "pivot", "pixelsPerUnit"];

    const int Gap = 2;                                  // pixels between neighbours of an atlas, filled with their edges

    /// <summary>What bundles hold of a sprite; the part is none when it is all of the picture.</summary>
    public readonly record struct Made(string Picture, string? Part, byte[] Text);

    /// <summary>A picture for an atlas, with the options that stand beside it.</summary>
    public readonly record struct Picture(string Path, byte[] Image, ContentNode? Options);

    // What a content file says of one sprite.
    readonly record struct Shape(string? Part, float[]? Area, float[]? Border, float[]? Pivot, float PixelsPerUnit);

    /// <summary>The sprites of a picture with a texture of its own.</summary>
    public static IEnumerable<Made> Import(string picture, ContentNode? options) =>
        Read(options).Select(s => new Made(picture, s.Part, Text(json => {
            // The area is written in pixels of the picture itself, as nothing has been moved or
            // trimmed; without parts it is left out.
            json.WriteString("texture", picture);
            Write(json, "area", s.Area);
            WriteShape(json, s, default);
        }))).ToArray();

    /// <summary>The texture of an atlas, its members, and the sprites of all its pictures.</summary>
    public static (byte[] Texture, byte[] Members, List<Made> Sprites) ImportAtlas(ContentNode file, IReadOnlyList<Picture> pictures) {
        file.Allow(AtlasNames);
        int most = file.Get("size")?.Int ?? 2048;
        if (most is < 16 or > 16384) throw file.Get("size")!.Fault("expected a size from 16 to 16384");
        bool isLate = file.Get("late")?.Bool ?? false;
        string name = AssetData.NameOf(file.File);

        var cuts = pictures.Select(static p => Cut.Of(p)).ToArray();
        // Each picture asks for a gap on all four sides: one of 30 x 20 pixels takes up 34 x 24.
        // The order must stay that of the pictures, because cuts, places and pictures are matched
        // by index.
        if (SheetPacker.Pack([.. cuts.Select(static c => new Vector2Int(c.Area.Width + 2 * Gap, c.Area.Height + 2 * Gap))], most) is not { } packed)
            throw file.Fault($"its {cuts.Length} pictures don't fit into {most} x {most} pixels");
        var sheet = new byte[packed.Size.X * packed.Size.Y * 4];
        var sprites = new List<Made>();
        // This callback does more than write: it also draws into the sheet and fills the list of
        // sprites. Text runs it at once, so both are complete when the texture is put together
        // below.
        var members = Text("SpriteAtlas", json => {
            json.WriteString("texture", file.File + "#texture");
            json.WriteStartArray("pictures");
            for (int i = 0; i < cuts.Length; i++) {
                // The packed place includes the gap, so the picture itself begins further in; Draw
                // relies on this when it goes back by the gap.
                var at = new Vector2Int(packed.Places[i].X + Gap, packed.Places[i].Y + Gap);
                cuts[i].Draw(sheet, packed.Size.X, at);
                foreach (var shape in Read(pictures[i].Options)) {
                    string picture = shape.Part ?? AssetData.NameOf(pictures[i].Path);
                    json.WriteStartObject();
                    json.WriteString("name", picture);
                    WritePlaced(json, shape, cuts[i], at);
                    json.WriteEndObject();
                    sprites.Add(new(pictures[i].Path, shape.Part, Text(text => {
                        text.WriteString("atlas", name);
                        // A late sprite names only its atlas and its size. Where it lies is then
                        // told by the members alone, so the entry written above must carry area
                        // and texture size for it.
                        if (isLate) {
                            Write(text, "size", SizeOf(shape, cuts[i]));
                            if (picture.Contains('@')) text.WriteString("picture", picture);
                            WriteShape(text, shape, cuts[i].Padding);
                            return;
                        }
                        text.WriteString("texture", file.File + "#texture");
                        WritePlaced(text, shape, cuts[i], at);
                    })));
                }
            }
            json.WriteEndArray();
        });
        var texture = new TextureFile {
            Width = packed.Size.X, Height = packed.Size.Y, Format = TextureFormat.Rgba8,
            Filter = TextureFilter.Bilinear, WrapU = TextureWrap.Clamp, WrapV = TextureWrap.Clamp,
            Pixels = sheet,
        };
        return (texture.Write(), members, sprites);
    }

    static List<Shape> Read(ContentNode? options) {
        // Without options there is still one sprite, of the whole picture. A PixelsPerUnit of 0
        // means not given and is later left out of the text.
        if (options == null) return [new(null, null, null, null, 0)];
        if (options.Get("parts") is not { } parts) {
            options.Allow(Names);
            return [One(null, options)];
        }
        // With "parts", border, pivot and scale belong to each part, so nothing else is named as
        // allowed beside them. The name of each member becomes the name of its sprite.
        options.Allow("parts");
        return [.. parts.Members.Select(static m => {
            m.Value.Allow(PartNames);
            return m.Value.Get("area") == null ? throw m.Value.Fault("expected an \"area\": left, bottom, width and height in pixels") : One(m.Name, m.Value);
        })];
    }

    static Shape One(string? part, ContentNode node) {
        float pixels = node.Get("pixelsPerUnit")?.Number ?? 0;
        // 0 already stands for a missing number, so a given 0 must be refused here or it would
        // vanish silently.
        if (node.Get("pixelsPerUnit") is { } given && pixels <= 0) throw given.Fault("expected a number above 0");
        return new(part, node.Get("area")?.Numbers(4), node.Get("border")?.Numbers(4), node.Get("pivot")?.Numbers(2), pixels);
    }

    /// <summary>
    /// The size before trimming, so a sprite keeps its dimensions although the atlas holds less of
    /// it.
    /// </summary>
    static float[] SizeOf(in Shape shape, Cut cut) => shape.Area is { } a ? [a[2], a[3]] : [cut.Width, cut.Height];

    static void WritePlaced(Utf8JsonWriter json, in Shape shape, Cut cut, Vector2Int at) {
        // Parts count from the corner of the untrimmed picture and need only be shifted: with the
        // picture at 102, 52, the part [8, 4, 16, 16] becomes [110, 56, 16, 16]. This holds only
        // because Cut never trims a picture with parts.
        Write(json, "area", shape.Area is { } a ? [at.X + a[0], at.Y + a[1], a[2], a[3]] : [at.X, at.Y, cut.Area.Width, cut.Area.Height]);
        Write(json, "size", SizeOf(shape, cut));
        WriteShape(json, shape, shape.Area == null ? cut.Padding : default);
    }

    static void WriteShape(Utf8JsonWriter json, in Shape shape, Vector4 padding) {
        Write(json, "border", shape.Border);
        Write(json, "pivot", shape.Pivot);
        if (shape.PixelsPerUnit > 0) json.WriteNumber("pixelsPerUnit", shape.PixelsPerUnit);
        if (padding != default) Write(json, "padding", [padding.X, padding.Y, padding.Z, padding.W]);
    }

    static void Write(Utf8JsonWriter json, string name, float[]? numbers) {
        // What wasn't given leaves no entry at all, not an empty one.
        if (numbers == null) return;
        json.WriteStartArray(name);
        foreach (float n in numbers) json.WriteNumberValue(n);
        json.WriteEndArray();
    }

    static byte[] Text(Action<Utf8JsonWriter> write) => Text(nameof(Sprite), write);

    static byte[] Text(string type, Action<Utf8JsonWriter> write) {
        var to = new MemoryStream();
        // The writer buffers, so it must be disposed before the stream is turned into an array;
        // otherwise the end of the text would be missing.
        using (var json = new Utf8JsonWriter(to)) {
            json.WriteStartObject();
            json.WriteString("type", type);
            write(json);
            json.WriteEndObject();
        }
        return to.ToArray();
    }

    // A picture without its empty edges. Borders and parts count from the edges, so those pictures stay whole.
    sealed class Cut {
        public int Width, Height;
        public RectInt Area;
        byte[] pixels = [];

        /// <summary>
        /// What was trimmed off at the left, low, right and top sides. A picture of 64 x 64 with
        /// the area 10, 4, 40 x 50 gives 10, 4, 14, 10. An untrimmed one gives zeros, which
        /// WriteShape leaves out.
        /// </summary>
        public Vector4 Padding => new(Area.X, Area.Y, Width - Area.X - Area.Width, Height - Area.Y - Area.Height);

        public static Cut Of(Picture picture) {
            var (width, height, data) = Texture2D.Decode(picture.Image, out string fault) ?? throw new ContentException(picture.Path, 1, fault);
            // The limits start out reversed, so that the first visible pixel sets all four. Right
            // and top lie one past the last pixel, so right is 0 only if none was found or none
            // was looked for.
            int left = width, low = height, right = 0, top = 0;
            bool isWhole = picture.Options?.Get("border") != null || picture.Options?.Get("parts") != null;
            if (!isWhole)
                for (int y = 0; y < height; y++)
                    for (int x = 0; x < width; x++)
                        if (data[(y * width + x) * 4 + 3] != 0) {
                            left = Math.Min(left, x);
                            low = Math.Min(low, y);
                            right = Math.Max(right, x + 1);
                            top = Math.Max(top, y + 1);
                        }
            // A picture with nothing visible keeps one pixel, because an empty area would make the
            // Clamp in Draw throw, its upper limit being -1.
            if (right == 0) (left, low, right, top) = isWhole ? (0, 0, width, height) : (0, 0, 1, 1);
            return new() { Width = width, Height = height, Area = new(left, low, right - left, top - low), pixels = data };
        }

        // With its edges drawn on into the gap, so that smoothing finds the right colours there.
        public void Draw(byte[] sheet, int sheetWidth, Vector2Int at) {
            var from = MemoryMarshal.Cast<byte, uint>(pixels.AsSpan());
            var to = MemoryMarshal.Cast<byte, uint>(sheet.AsSpan());
            for (int y = -Gap; y < Area.Height + Gap; y++)
                for (int x = -Gap; x < Area.Width + Gap; x++) {
                    // Clamping repeats the outermost pixels in the gap: with a width of 30, x runs
                    // from -2 to 31, where -2 and -1 read column 0 while 30 and 31 read column 29.
                    int fromX = Area.X + Math.Clamp(x, 0, Area.Width - 1), fromY = Area.Y + Math.Clamp(y, 0, Area.Height - 1);
                    to[(at.Y + y) * sheetWidth + at.X + x] = from[fromY * Width + fromX];
                }
        }
    }
}
