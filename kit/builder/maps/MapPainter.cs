/*
 * Keeps the height and colour of the topmost surface for each fine pixel in tops and colours, and
 * makes the picture from them in two passes over squares. PaintBlock lays down the ground and then
 * the triangles of things; FinishBlock adds what depends on nearby heights, which is shadow, ink
 * and foam, and halves the result. Paint gives Source.Pieces one key per square and a callback
 * that paints the square and those around it before finishing it. The squares share both arrays,
 * but painting writes only inside the square's own bounds.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Engine.Graphics;

namespace Builder;

/// <summary>
/// Draws a part of a world from straight above, north up, in light from the upper left: ground and roofs, their shadows, and the sea by its depth.
/// </summary>
sealed class MapPainter(MapWorld world, Vector2 middle, float tall, int width, int height) {
    const int Version = 3;                              // rises when the same world looks otherwise
    const int Fine = 2, ShadowSteps = 28, Block = 64;   // each pixel is the mean of Fine × Fine; and the side of a square that is kept by itself
    const float Floor = -40, Patch = 2;                 // metres from one look at the kinds of ground to the next

    static readonly Vector3 light = Vector3.Normalize(new(-0.55f, 0.72f, 0.5f));
    static readonly Vector3 shallow = Rgb(0x6FC4B8), sea = Rgb(0x3F94A6), deep = Rgb(0x2B5F8A), foam = Rgb(0xEAF6F2);
    static readonly Vector3 shade = Rgb(0x4A4E78), ink = Rgb(0x1C2333);

    /// <summary>
    /// The divisions must leave no rest, or the last pixels would belong to no square: a picture
    /// 2048 wide has 32 columns and 4096 fine pixels across.
    /// </summary>
    readonly int across = width * Fine, up = height * Fine, columns = width / Block, rows = height / Block;
    readonly float metre = height * Fine / tall;        // fine pixels for each
    float[] tops = [];                                  // both of all fine pixels, as soon as one is painted
    Vector3[] colours = [];

    /// <summary>
    /// World x and z of the outer corner of fine pixel (0, 0), the lowest left. With the middle at
    /// (100, 200) and 4096 fine pixels each way at 8 to the metre, that is 512 metres, so (-156,
    /// -56).
    /// </summary>
    Vector2 Corner => middle - new Vector2(across, up) / metre / 2;

    // How far shadows, and foam at the shore, ask for what is there.
    int Reach => (int)MathF.Ceiling(ShadowSteps * StepOfShadow) + 10;
    /// <summary>
    /// In fine pixels, and at least one so that no step looks at the same place twice. From about
    /// 3.4 fine pixels to the metre on, a step is 0.3 metres and the 28 steps cover 8.4 metres, the
    /// longest shadow there is.
    /// </summary>
    float StepOfShadow => Math.Max(1, metre * 0.3f);

    // Metres from one line of equal height to the next.
    float Rise => Math.Max(5, tall / 50);

    /// <summary>The picture as a texture. Only those squares are painted anew in which something has changed.</summary>
    public byte[] Paint(Source file, string name) {
        // What lies under a square is painted when it, or one beside it, needs that.
        Lazy<bool>[] painted = [.. Enumerable.Range(0, columns * rows).Select(block => new Lazy<bool>(() => PaintBlock(block)))];
        // The keys are worked out before Pieces is called, so Near and InPicture are already
        // filled when the first square is painted.
        return MapTexture.Join(file.Pieces(name, [.. Enumerable.Range(0, columns * rows).Select(KeyOf)], block => {
            // The lock lets only one caller make the arrays; a second pair would lose what was
            // painted into the first. Each Lazy likewise paints its square once, however many
            // neighbours ask for it, and makes the others wait until it is done.
            lock (painted) if (tops.Length == 0) (tops, colours) = (new float[across * up], new Vector3[across * up]);
            foreach (int other in Around(block)) _ = painted[other].Value;
            return MapTexture.Pack(FinishBlock(block), Block);
        }), columns, Block);
    }

    // Says all that a square depends on.
    string KeyOf(int block) {
        var things = new List<byte>();
        foreach (var thing in Near[block]) {
            things.AddRange(thing.Shape.Key);
            things.AddRange(MemoryMarshal.AsBytes([thing.Pose]));
        }
        string key = Convert.ToHexString(SHA256.HashData(CollectionsMarshal.AsSpan(things)));
        // Another ground, middle or size changes the keys of all squares, while a moved thing
        // changes only those whose list in Near holds it.
        return $"{Version} {world.Points?.Key} {middle} {tall} {width} {height} {block} {key}";
    }

    // Of a square with so much round it, in fine pixels.
    (int Left, int Low, int Right, int Top) PlaceOf(int block, int round = 0) {
        int size = Block * Fine, left = block % columns * size, low = block / columns * size;
        return (Math.Max(0, left - round), Math.Max(0, low - round), Math.Min(across, left + size + round) - 1, Math.Min(up, low + size + round) - 1);
    }

    /// <summary>
    /// At 8 fine pixels to the metre Reach is 68 + 10 = 78, less than the 128 of a square, so this
    /// gives the square and its direct neighbours; with finer pixels it can go further.
    /// </summary>
    IEnumerable<int> Around(int block) {
        var (left, low, right, top) = PlaceOf(block, Reach);
        for (int y = low / (Block * Fine); y <= top / (Block * Fine); y++)
            for (int x = left / (Block * Fine); x <= right / (Block * Fine); x++) yield return y * columns + x;
    }

    // For each square what stands in it, or so near that it shows there.
    List<MapWorld.Thing>[] Near => field ??= Spread();

    List<MapWorld.Thing>[] Spread() {
        List<MapWorld.Thing>[] near = [.. Enumerable.Range(0, columns * rows).Select(static _ => new List<MapWorld.Thing>())];
        foreach (var thing in InPicture) {
            // The box is widened by what finishing looks at, so that a thing whose shadow falls
            // into a square is in that square's key too. BlockAt clamps to the picture, which is
            // why only things from InPicture may come here: others would land in the squares at
            // the edge.
            var (low, high) = (BlockAt(thing.Low, -Reach - 2), BlockAt(thing.High, Reach + 2));
            for (int y = low.Y; y <= high.Y; y++) for (int x = low.X; x <= high.X; x++) near[y * columns + x].Add(thing);
        }
        return near;

        (int X, int Y) BlockAt(Vector2 place, int beside) {
            var at = ((place - Corner) * metre + new Vector2(beside)) / (Block * Fine);
            return ((int)Math.Clamp(at.X, 0, columns - 1), (int)Math.Clamp(at.Y, 0, rows - 1));
        }
    }

    List<MapWorld.Thing> InPicture => field ??= [.. Between(world.Things, (0, 0, across - 1, up - 1))];

    IEnumerable<MapWorld.Thing> ThingsIn((int Left, int Low, int Right, int Top) place) => Between(InPicture, place);

    IEnumerable<MapWorld.Thing> Between(List<MapWorld.Thing> things, (int Left, int Low, int Right, int Top) place) {
        // Right and Top are the last pixels inside, hence + 2 against - 1: one fine pixel to spare
        // on each side.
        var (low, high) = (Corner + new Vector2(place.Left - 1, place.Low - 1) / metre, Corner + new Vector2(place.Right + 2, place.Top + 2) / metre);
        return things.Where(thing => thing.Low.X < high.X && thing.Low.Y < high.Y && thing.High.X > low.X && thing.High.Y > low.Y);
    }

    bool PaintBlock(int block) {
        var place = PlaceOf(block);
        // The ground has to come first: it overwrites tops without comparing, and the triangles
        // are then tested against its height.
        PaintGround(place);
        foreach (var thing in ThingsIn(place)) PaintThing(thing, place);
        return true;
    }

    byte[] FinishBlock(int block) {
        var (left, low, right, top) = PlaceOf(block);
        int size = Block * Fine;
        var pixels = new byte[size * size * 4];
        for (int y = low, at = 0; y <= top; y++)
            for (int x = left; x <= right; x++, at += 4) {
                var colour = Vector3.Clamp(Finish(x, y), default, Vector3.One) * 255;
                (pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]) = ((byte)colour.X, (byte)colour.Y, (byte)colour.Z, 255);
            }
        return TextureImporter.Half(size, size, pixels, true).Pixels;
    }

    void PaintGround((int Left, int Low, int Right, int Top) place) {
        if (world.Points is not { } points) {
            for (int y = place.Low; y <= place.Top; y++) tops.AsSpan(y * across + place.Left, place.Right - place.Left + 1).Fill(Floor);
            return;
        }
        // Counted in whole patches from Corner, so neighbouring squares look at the same points
        // and their colours meet without a seam. At 8 fine pixels to the metre a square is 8
        // patches wide and side is 11: the rest cut off at both ends may add one, and ColourAt
        // reads one beyond.
        int firstX = (int)(place.Left / metre / Patch), firstY = (int)(place.Low / metre / Patch), side = (int)(Block * Fine / metre / Patch) + 3;
        var looks = Enumerable.Range(0, side * side).Select(i => points.Kinds(Corner + new Vector2(firstX + i % side, firstY + i / side) * Patch)).ToArray();
        for (int y = place.Low; y <= place.Top; y++)
            for (int x = place.Left; x <= place.Right; x++) {
                int at = y * across + x;
                var there = Corner + new Vector2(x + 0.5f, y + 0.5f) / metre;
                float level = tops[at] = points.At(there).Y;
                // Water takes the ground's colour only down to a depth of 1.6, so normal and kinds
                // aren't needed this far below.
                if (level < Floor / 2) continue;
                var normal = points.Normal(there);
                colours[at] = ColourAt((there - Corner) / Patch - new Vector2(firstX, firstY)) * Lit(normal);
                // The height to the nearest line, divided by the slope, is the way to it over the
                // map in fine pixels. With Rise 5, a slope of 45° and 8 pixels to the metre, level
                // 12 is 2 metres or 16 pixels from the line at 10 and gets no ink; level 10.1 is
                // 0.8 pixels away and gets all of it. 1.0001 keeps level ground from dividing by
                // zero.
                float toLine = Math.Abs(level - MathF.Round(level / Rise) * Rise) * normal.Y / MathF.Sqrt(1.0001f - normal.Y * normal.Y) * metre;
                if (level > Rise / 2) colours[at] = Vector3.Lerp(colours[at], ink, 0.2f * Math.Clamp(Fine - toLine, 0, 1));
            }

        // What there is most of counts for all: meadow, sand and rock end at a line, as somebody draws them.
        Vector3 ColourAt(Vector2 at) {
            int first = (int)at.Y * side + (int)at.X;
            var part = at - new Vector2((int)at.X, (int)at.Y);
            float all = 0;
            var sum = Vector3.Zero;
            for (int kind = 0; kind < looks[first].Length; kind++) {
                float near = float.Lerp(looks[first][kind], looks[first + 1][kind], part.X);
                float far = float.Lerp(looks[first + side][kind], looks[first + side + 1][kind], part.X);
                // The power sharpens the border: shares of 0.6 and 0.4 become about 0.96 and 0.04
                // once divided by their sum.
                float share = MathF.Pow(float.Lerp(near, far, part.Y), 8);
                (all, sum) = (all + share, sum + points.ColourOf(kind) * share);
            }
            return all > 0 ? sum / all : sum;
        }
    }

    void PaintThing(in MapWorld.Thing thing, (int Left, int Low, int Right, int Top) place) {
        var (corners, tints) = (thing.Shape.Corners, thing.Shape.Colours);
        for (int i = 0; i + 2 < corners.Length; i += 3) {
            var a = Vector3.Transform(corners[i], thing.Pose);
            var b = Vector3.Transform(corners[i + 1], thing.Pose);
            var c = Vector3.Transform(corners[i + 2], thing.Pose);
            var normal = Vector3.Cross(b - a, c - a);
            if (normal.Y <= 0) continue;                // it looks down
            PaintTriangle(Seen(a), Seen(b), Seen(c), (tints[i] + tints[i + 1] + tints[i + 2]) / 3 * Lit(Vector3.Normalize(normal)), place);
        }
    }

    Vector3 Seen(Vector3 p) => new((p.X - Corner.X) * metre, (p.Z - Corner.Y) * metre, p.Y);

    void PaintTriangle(Vector3 a, Vector3 b, Vector3 c, Vector3 colour, (int Left, int Low, int Right, int Top) place) {
        float area = (b.X - a.X) * (c.Y - a.Y) - (c.X - a.X) * (b.Y - a.Y);
        if (Math.Abs(area) < 1e-6f) return;
        int left = Math.Max(place.Left, (int)MathF.Floor(Math.Min(a.X, Math.Min(b.X, c.X))));
        int right = Math.Min(place.Right, (int)Math.Max(a.X, Math.Max(b.X, c.X)));
        int low = Math.Max(place.Low, (int)MathF.Floor(Math.Min(a.Y, Math.Min(b.Y, c.Y)))), top = Math.Min(place.Top, (int)Math.Max(a.Y, Math.Max(b.Y, c.Y)));
        for (int y = low; y <= top; y++)
            for (int x = left; x <= right; x++) {
                float px = x + 0.5f, py = y + 0.5f;
                // The shares of the corners a, b and c at the pixel's centre. Dividing by the
                // signed area makes them positive inside for either order of corners.
                float u = ((b.X - px) * (c.Y - py) - (c.X - px) * (b.Y - py)) / area;
                float v = ((c.X - px) * (a.Y - py) - (a.X - px) * (c.Y - py)) / area;
                float w = 1 - u - v;
                if (u < 0 || v < 0 || w < 0) continue;
                float y3 = a.Z * u + b.Z * v + c.Z * w;
                int at = y * across + x;
                // At equal height the later one wins, so a thing flat on the ground covers it, and
                // the order of the world's things decides between two of them.
                if (y3 >= tops[at]) (tops[at], colours[at]) = (y3, colour);
            }
    }

    // Shadows, an edge of ink where something ends, and water.
    Vector3 Finish(int x, int y) {
        int at = y * across + x;
        float own = tops[at];
        if (own < 0) return Water(x, y, -own, colours[at]);
        var colour = colours[at];
        if (IsShaded(x, y, own)) colour = Vector3.Lerp(colour, colour * shade * 1.9f, 0.5f);
        float drop = 0, edge = Math.Max(1.2f, 5 / metre);
        // The sea counts as height 0, whatever its depth. At 8 fine pixels to the metre edge is
        // 1.2: a drop of 1.8 metres gets half the ink and 2.4 all of it. On coarser maps 5 / metre
        // takes over, so that slopes gentler than 5 to 1 stay without an edge.
        foreach (var (dx, dy) in (ReadOnlySpan<(int, int)>)[(1, 0), (-1, 0), (0, 1), (0, -1)]) drop = Math.Max(drop, own - Math.Max(0, Top(x + dx, y + dy)));
        return Vector3.Lerp(colour, ink, 0.4f * Math.Clamp((drop - edge) / edge, 0, 1));
    }

    Vector3 Water(int x, int y, float depth, Vector3 ground) {
        var colour = depth < 5 ? Vector3.Lerp(shallow, sea, depth / 5) : Vector3.Lerp(sea, deep, Math.Min(1, (depth - 5) / 22));
        if (depth < 1.6f) colour = Vector3.Lerp(Vector3.Lerp(ground, shallow, 0.55f), colour, depth / 1.6f);
        // At most 8, which has to stay within the 10 that Reach adds.
        int reach = Math.Clamp((int)(0.7f * metre), 1, 8);
        foreach (var (dx, dy) in (ReadOnlySpan<(int, int)>)[(1, 0), (-1, 0), (0, 1), (0, -1)])
            if (Top(x + dx * reach, y + dy * reach) >= 0)
                return Vector3.Lerp(colour, foam, 0.6f);
        // Shadows fall on the surface, so they are tested from height 0 and not from the bottom.
        return IsShaded(x, y, 0) ? Vector3.Lerp(colour, colour * shade * 1.7f, 0.45f) : colour;
    }

    /// <summary>
    /// Walks towards the light and asks whether something rises above the ray, which climbs about
    /// 0.97 metres for each metre. Seen from height 0, something 8.4 metres away must be higher
    /// than about 8.4. The 0.25 keeps small bumps from shading the ground beside them.
    /// </summary>
    bool IsShaded(int x, int y, float own) {
        float flat = new Vector2(light.X, light.Z).Length(), rise = light.Y / flat / metre;
        for (int step = 1; step <= ShadowSteps; step++) {
            float far = step * StepOfShadow;
            if (Top(x + (int)MathF.Round(light.X / flat * far), y + (int)MathF.Round(light.Z / flat * far)) > own + 0.25f + far * rise) return true;
        }
        return false;
    }

    float Top(int x, int y) => tops[Math.Clamp(y, 0, up - 1) * across + Math.Clamp(x, 0, across - 1)];

    /// <summary>
    /// From 0.66 for what is turned away to 1.16 for what faces the light; level ground gets about
    /// 1.01 and so nearly keeps its own colour. FinishBlock clamps what goes beyond white.
    /// </summary>
    static float Lit(Vector3 normal) => 0.66f + 0.5f * Math.Max(0, Vector3.Dot(normal, light));

    static Vector3 Rgb(int colour) => new Vector3(colour >> 16, colour >> 8 & 255, colour & 255) / 255;
}
