/*
 * Paints people point by point in memory and stores, with each sheet, a small picture of which
 * part of its cells is filled. Import makes the poses and reads each named piece once; Paint then
 * fills a grid with a column for a pose and a row for a side. A cell has its own Canvas: the
 * pieces of "over" are drawn first and only hide, the shown ones follow, and Row gathers the
 * points into pixels. Colours are summed as linear light, and Seen turns them back at the end.
 */
using System.Numerics;
using System.Text;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;

namespace Builder;

/// <summary>
/// Small pictures of people, for crowds that are far away. Each sheet shows bodies or clothes in eight steps of each clip, beside each other, from
/// five sides, above each other; the three others are mirrored. "shirt_teal" gives crowd/shirt_teal.png.
/// Sheets with "fine" have so many times as many pixels each way. "crowd/shirt_teal frames.png" has a pixel for each picture of the sheet: between which
/// columns and rows something is seen there, from the left, from below, to the right, to the top.
/// </summary>
sealed class SheetsImporter : IImporter {
    internal static readonly string[] Names = ["bones", "clips", "sheets"];
    internal static readonly string[] SheetNames = ["show", "over", "fine"];

    // "materials/crowd.glsl" counts the same way.
    const int Width = 36, Height = 64, Foot = 3, Steps = 8, Sides = 5, Samples = 4;
    /// <summary>
    /// A cell is 36 / 29, about 1.24 metres wide, and has 61 / 29, about 2.1 metres, above the 3
    /// pixels of Foot. What reaches further is cut off.
    /// </summary>
    const float PixelsPerMetre = 29;

    const int Margin = 2;                               // pixels round what is seen: smaller copies of a sheet are blurred
    const float LeastSeen = 0.1f;                       // of a pixel: what is clearer than that isn't drawn

    /// <summary>
    /// The second picture holds numbers, not colours: blending, smaller copies or a change of
    /// colour space would spoil them.
    /// </summary>
    static readonly ContentNode
        options = ContentNode.Read("crowd", Encoding.UTF8.GetBytes("""{ "format": "Bc3", "wrap": "Clamp" }""")),
        optionsOfFrames = ContentNode.Read("crowd", Encoding.UTF8.GetBytes("""{ "linear": true, "mips": false, "filter": "Point", "wrap": "Clamp" }"""));

    readonly TextureImporter importer = new(BlockPacking.Pack);

    sealed record Triangle(int A, int B, int C, Vector3 Colour);
    sealed record Piece(Mesh Mesh, Vector3[] Places, List<Triangle> Triangles);

    public int Version => 3;
    public bool NeedsMainThread => true;
    public bool Takes(string path) => path.EndsWith(".sheets.json", StringComparison.Ordinal);

    public void Import(Source file) {
        file.Node.Allow(Names);
        var bones = new Skeleton(file, Needed(file.Node, "bones"));
        // An entry gives eight poses, made from all its clips together, at 0, 1/8 and on to 7/8.
        // The end itself is left out, as in a loop it would show the first pose again. The sheet's
        // columns follow this order.
        var poses = Needed(file.Node, "clips").List.SelectMany(clips => {
            var all = clips.List.ConvertAll(clip =>
                MotionImporter.Read(ContentNode.Read(clip.Text, file.Open(clip.Text) ?? throw clip.Fault($"there is no \"{clip.Text}\""))));
            return Enumerable.Range(0, Steps).Select(step => bones.Pose(all, (double)step / Steps));
        }).ToList();
        var known = new Dictionary<string, Piece>();
        Piece PieceOf(ContentNode part) => known.TryGetValue(part.Text, out var piece) ? piece : known[part.Text] = Read(file, part, bones);
        foreach (var group in Needed(file.Node, "sheets").List) {
            group.Allow(SheetNames);
            int fine = group.Get("fine")?.Int ?? 1;
            var over = group.Get("over")?.List.ConvertAll(PieceOf) ?? [];
            foreach (var sheet in Needed(group, "show").List) {
                var shown = sheet.List.ConvertAll(PieceOf);
                string name = string.Join(' ', sheet.List.Select(static part => part.Text));
                var (painted, frames) = Paint(poses, shown, over, fine);
                file.AddFor($"crowd/{name}.png", typeof(Texture2D), importer.Import(file.Path, painted, options), compress: true);
                file.AddFor($"crowd/{name} frames.png", typeof(Texture2D), importer.Import(file.Path, frames, optionsOfFrames));
            }
        }
    }

    static ContentNode Needed(ContentNode node, string name) => node.Get(name) ?? throw node.Fault($"expected \"{name}\"");

    // ---- what is painted ----

    // "coat_red" is the colour "red" of "coat.part.json".
    static Piece Read(Source file, ContentNode part, Skeleton bones) {
        // Only the first and last word count, for the file and the colour. A dye whose colour
        // can't be parsed is left out and then works as white.
        string[] words = part.Text.Split('_');
        string path = $"people/{words[0]}.part.json";
        var text = file.Open(path) ?? throw part.Fault($"there is no \"{path}\"");
        var from = ContentNode.Read(path, text);
        var dyes = new Dictionary<string, Vector3>();
        foreach (var (dye, colour) in (from.Get("colours")?.Get(words[^1]) ?? throw part.Fault($"\"{path}\" has no colour \"{words[^1]}\"")).Members)
            if (Colour.TryParse(colour.Text, out var value)) dyes[dye] = Light(value);
        var mesh = PartImporter.MeshOf(path, text, bones);
        var (colours, triangles) = (mesh.Colours, new List<Triangle>());
        for (int p = 0; p < mesh.PartCount; p++) {
            var corners = mesh.IndicesOf(p);
            for (int i = 0; i + 2 < corners.Length; i += 3) {
                Vector3 Dyed(int v) {
                    // Takes back the dye that PartImporter wrote as opacity: 204 / 255 is 0.8 and
                    // gives 8, cloth; 51 gives 2, hair. An eye's 26 gives 1 and an opaque colour
                    // 10, and both stay undyed.
                    string dye = MathF.Round(colours[v].A * 10) switch { 8 => "cloth", 6 => "trim", 4 => "skin", 2 => "hair", _ => "" };
                    return Light(colours[v]) * dyes.GetValueOrDefault(dye, Vector3.One);
                }
                triangles.Add(new(corners[i], corners[i + 1], corners[i + 2], (Dyed(corners[i]) + Dyed(corners[i + 1]) + Dyed(corners[i + 2])) / 3));
            }
        }
        return new(mesh, mesh.Positions, triangles);
    }

    static Vector3 Light(Colour colour) => colour.Linear is var c ? new(c.R, c.G, c.B) : default;

    // ---- painting ----

    static (byte[] Sheet, byte[] Frames) Paint(List<Matrix4[]> poses, List<Piece> shown, List<Piece> over, int fine) {
        int width = Width * fine, height = Height * fine, across = poses.Count * width;
        byte[] pixels = new byte[across * height * Sides * 4], frames = new byte[poses.Count * Sides * 4];
        // Cells run along the poses, then the sides: with 16 poses, cell 17 is side 1, column 1.
        // Each has its own canvas and writes only its own bytes in both arrays, so no lock is
        // needed.
        Parallel.For(0, poses.Count * Sides, cell => {
            var (side, column) = Math.DivRem(cell, poses.Count);
            var canvas = new Canvas(side, fine);
            // These come first because at equal depth Fill keeps what is already there: what only
            // touches them is hidden too.
            foreach (var piece in over) canvas.Draw(piece, poses[column], isShown: false);
            foreach (var piece in shown) canvas.Draw(piece, poses[column], isShown: true);
            // The bounds begin inside out, so the first pixel seen sets them all. Right and top
            // are one past the last pixel, so right is 0 only if nothing was seen.
            int left = width, low = height, right = 0, top = 0;
            for (int y = 0; y < height; y++) {
                var row = pixels.AsSpan(((side * height + y) * across + column * width) * 4, width * 4);
                canvas.Row(y, row);
                for (int x = 0; x < width; x++) {
                    if (row[x * 4 + 3] < LeastSeen * 255) continue;
                    (left, low, right, top) = (Math.Min(left, x), Math.Min(low, y), Math.Max(right, x + 1), y + 1);
                }
            }
            if (right == 0) (left, low) = (0, 0);       // nothing at all
            // Counted in pixels of a sheet without "fine", rounded outwards. With fine 2, 21 to 51
            // becomes 10 to 26, and 8 to 28 with the margin. An empty cell gives 0 to 2. The
            // greatest value is 64, which fits a byte.
            frames[cell * 4] = (byte)Math.Max(0, left / fine - Margin);
            frames[cell * 4 + 1] = (byte)Math.Max(0, low / fine - Margin);
            frames[cell * 4 + 2] = (byte)Math.Min(Width, (right + fine - 1) / fine + Margin);
            frames[cell * 4 + 3] = (byte)Math.Min(Height, (top + fine - 1) / fine + Margin);
        });
        return (Png.Write(pixels, across, height * Sides), Png.Write(frames, poses.Count, Sides));
    }

    // One picture, in finer points than it has pixels. What is not shown hides what lies behind it.
    sealed class Canvas(int side, int fine) {
        readonly int width = Width * fine, height = Height * fine;
        readonly Vector4[] points = new Vector4[Width * Height * fine * fine * Samples * Samples];
        /// <summary>
        /// The greater depth is the nearer one, so the points begin at the least value.
        /// </summary>
        readonly float[] near = [.. Enumerable.Repeat(float.MinValue, Width * Height * fine * fine * Samples * Samples)];
        readonly Quaternion turn = Quaternion.Euler(0, 180 + 45 * side, 0);

        public void Draw(Piece piece, Matrix4[] bones, bool isShown) {
            var skin = piece.Mesh.Skin!;
            var places = new Vector3[piece.Places.Length];
            for (int v = 0; v < places.Length; v++) {
                Vector3 sum = default;
                // A corner has four weights in 255ths. They must add up to 255, or the place is
                // pulled towards the origin or pushed away from it.
                for (int i = v * 4; i < v * 4 + 4; i++)
                    if (skin.Weights[i] > 0)
                        sum += bones[skin.Indices[i]].Point(piece.Places[v]) * (skin.Weights[i] / 255f);
                var seen = Vector3.Transform(sum, turn);
                // X and Y become points of the canvas; depth stays in metres, with its sign turned
                // so that greater is nearer. A place 1.8 metres up lies 55.2 pixels high.
                places[v] = new((seen.X * PixelsPerMetre + Width / 2f) * fine * Samples, (seen.Y * PixelsPerMetre + Foot) * fine * Samples, -seen.Z);
            }
            foreach (var triangle in piece.Triangles)
                Fill(places[triangle.A], places[triangle.B], places[triangle.C], isShown ? new(triangle.Colour, 1) : default);
        }

        void Fill(Vector3 a, Vector3 b, Vector3 c, Vector4 colour) {
            // Twice the area, its sign telling which way the corners run. Both ways are drawn; a
            // triangle seen edge-on is dropped before anything is divided by its area.
            float area = (b.X - a.X) * (c.Y - a.Y) - (b.Y - a.Y) * (c.X - a.X);
            if (MathF.Abs(area) < 1e-4f) return;
            // What faces up is a little brighter.
            var way = Vector3.Normalize(Vector3.Cross(b - a, c - a) * new Vector3(1, 1, PixelsPerMetre * fine * Samples));
            colour *= new Vector4(new Vector3(0.93f + 0.07f * way.Y * -MathF.Sign(way.Z)), 1);
            int left = Math.Max(0, (int)MathF.Min(a.X, MathF.Min(b.X, c.X))), right = Math.Min(width * Samples - 1, (int)MathF.Max(a.X, MathF.Max(b.X, c.X)));
            int low = Math.Max(0, (int)MathF.Min(a.Y, MathF.Min(b.Y, c.Y))), top = Math.Min(height * Samples - 1, (int)MathF.Max(a.Y, MathF.Max(b.Y, c.Y)));
            for (int y = low; y <= top; y++)
                for (int x = left; x <= right; x++) {
                    float px = x + 0.5f, py = y + 0.5f;
                    // The shares of b and c at the middle of this point; a has the rest. Dividing
                    // by the signed area makes them positive inside, whichever way the corners
                    // run. With corners (0, 0), (4, 0) and (0, 4), x 1 and y 0 give 0.375 and
                    // 0.125, which is inside.
                    float ofB = ((px - a.X) * (c.Y - a.Y) - (py - a.Y) * (c.X - a.X)) / area;
                    float ofC = ((b.X - a.X) * (py - a.Y) - (b.Y - a.Y) * (px - a.X)) / area;
                    if (ofB < 0 || ofC < 0 || ofB + ofC > 1) continue;
                    float depth = a.Z + (b.Z - a.Z) * ofB + (c.Z - a.Z) * ofC;
                    int at = y * width * Samples + x;
                    // A hiding triangle leaves its depth with an empty colour, so what lies behind
                    // it can't fill the point, and the pixel gets clearer.
                    if (depth > near[at]) (near[at], points[at]) = (depth, colour);
                }
        }

        public void Row(int y, Span<byte> pixels) {
            for (int x = 0; x < width; x++) {
                Vector4 sum = default;
                for (int i = 0; i < Samples * Samples; i++) sum += points[(y * Samples + i / Samples) * width * Samples + x * Samples + i % Samples];
                if (sum.W == 0) continue;
                // Divided by the points that are covered, not by all 16, so that edges don't
                // darken; how many there are shows in the opacity, 8 of them as a half.
                Colour32 to = new Colour(Seen(sum.X / sum.W), Seen(sum.Y / sum.W), Seen(sum.Z / sum.W), sum.W / (Samples * Samples));
                (pixels[x * 4], pixels[x * 4 + 1], pixels[x * 4 + 2], pixels[x * 4 + 3]) = (to.R, to.G, to.B, to.A);
            }
        }

        /// <summary>
        /// From linear light to sRGB, the way back from Light: 0.5 becomes about 0.735.
        /// </summary>
        static float Seen(float light) => light <= 0.0031308f ? light * 12.92f : 1.055f * MathF.Pow(light, 1 / 2.4f) - 0.055f;
    }
}
