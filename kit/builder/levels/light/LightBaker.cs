using System.Numerics;
using Client.Stage;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Works out the light of a ground and of what stands on it: from when to when on its way the sun reaches a place, how much of the sky is
/// seen there, and what lamps bring.
/// </summary>
sealed class LightBaker(LightRays rays, Bounds whole, SunWay sun, List<Lamp> lamps) {
    const int Places = 10, Halvings = 3, SkyRays = 14;  // places of the sun that are tried, and how often the time between two is halved

    /// <summary>So many places of the sun are tried at most, evenly along its way.</summary>
    public const int Suns = (Places - 1 << Halvings) + 1;

    const float SkyStep = 8, LampStep = 3, Breast = 1.2f;       // metres between probes, and how high they stand
    const float OpenSky = 0.85f;                        // the least that counts as all of the sky

    static readonly Vector3[] sky = [.. Enumerable.Range(0, SkyRays).Select(static i => {
        // Evenly over what a level surface gets from the sky.
        float out_ = MathF.Sqrt((i + 0.5f) / SkyRays), turn = i * 2.39996f;
        return new Vector3(out_ * MathF.Cos(turn), MathF.Sqrt(Math.Max(0.003f, 1 - out_ * out_)), out_ * MathF.Sin(turn)).Normalized();
    })];

    /// <summary>Red and green: the times, with a tenth to spare at both ends. Blue: the sky.</summary>
    public byte[] Shadows(int side) {
        var pixels = new byte[side * side * 4];
        var open = SkyOf(side / 2);
        Parallel.For(0, side, z => {
            for (int x = 0; x < side; x++) {
                var (from, to) = TimesAt(Place(side, x, z));
                int at = (z * side + x) * 4;
                (pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]) = (TimeByte(from), TimeByte(to), Byte(Soft(open, side / 2, x / 2, z / 2)), 255);
            }
        });
        return pixels;
    }

    /// <summary>What lamps bring to the ground.</summary>
    public byte[] LampLight(int side) {
        var light = new Vector3[side * side];
        float step = whole.Size.X / side;
        foreach (var lamp in lamps) {
            var (low, high) = (lamp.Position - whole.Min - new Vector3(lamp.Range), lamp.Position - whole.Min + new Vector3(lamp.Range));
            for (int z = Math.Max(0, (int)(low.Z / step)); z <= Math.Min(side - 1, (int)(high.Z / step)); z++)
                for (int x = Math.Max(0, (int)(low.X / step)); x <= Math.Min(side - 1, (int)(high.X / step)); x++)
                    light[z * side + x] += lamp.At(Place(side, x, z), out var way) * (way.Y * 0.5f + 0.5f);
        }
        var pixels = new byte[side * side * 4];
        for (int i = 0; i < light.Length; i++) {
            var fitted = Lamp.Fitted(light[i]);
            (pixels[i * 4], pixels[i * 4 + 1], pixels[i * 4 + 2], pixels[i * 4 + 3]) = (Byte(fitted.X), Byte(fitted.Y), Byte(fitted.Z), 255);
        }
        return pixels;
    }

    /// <summary>
    /// Eight numbers of four parts: the light of lamps from all sides, then when the sun is there, the sky, and all of what live lamps bring.
    /// </summary>
    public Vector4[] Probe(Bounds thing, bool hasLamps) {
        var place = thing.Centre with { Y = thing.Max.Y + 0.2f };
        var (from, to) = TimesAt(place);
        var probe = new Vector4[8];
        probe[7] = new(Stored(from), Stored(to), SkyAt(place), 1);
        if (!hasLamps) return probe;
        foreach (var lamp in lamps) {
            // A house isn't lit by its own windows.
            var away = Vector3.Abs(lamp.Position - thing.Centre);
            if (away.Length() > lamp.Range || Vector3.Min(away, thing.Extents + new Vector3(0.6f)) == away) continue;
            Add(lamp, thing.Centre, probe);
        }
        return probe;
    }

    // Light from all sides, and from where most of it comes, for each channel.
    static void Add(Lamp lamp, Vector3 place, Span<Vector4> probe) {
        var light = lamp.At(place, out var way) / 2;
        for (int c = 0; c < 3; c++) probe[c] += new Vector4(way, 1) * light[c];
    }

    /// <summary>For what moves: the sky of the whole ground, taken from the picture of its shadows, and finer grids round the lamps.</summary>
    public List<ProbeGrid> Probes(byte[] shadows, int side, bool hasLamps) {
        var all = new List<ProbeGrid> { Grid(whole.Min, whole.Max, SkyStep, shadows, side, false) };
        if (hasLamps) foreach (var (low, high) in LitAreas()) all.Add(Grid(low, high, LampStep, shadows, side, true));
        return all;
    }

    ProbeGrid Grid(Vector3 low, Vector3 high, float step, byte[] shadows, int side, bool hasLamps) {
        int width = (int)MathF.Ceiling((high.X - low.X) / step) + 1, depth = (int)MathF.Ceiling((high.Z - low.Z) / step) + 1;
        var grid = new ProbeGrid {
            Corner = new(low.X, low.Z), Step = step, Width = width, Depth = depth,
            Heights = new Half[width * depth], Sky = new byte[width * depth], Lamps = new Half[hasLamps ? width * depth * ProbeGrid.LampNumbers : 0]
        };
        Parallel.For(0, depth, z => {
            Span<Vector4> probe = stackalloc Vector4[3];
            for (int x = 0; x < width; x++) {
                var (at, place) = (z * width + x, new Vector3(low.X + x * step, 0, low.Z + z * step));
                place.Y = rays.Ground(place.X, place.Z) + Breast;
                int pixel = Pixel(place.Z - whole.Min.Z, side) * side + Pixel(place.X - whole.Min.X, side);
                // What a slope hides of the sky is no roof.
                (grid.Heights[at], grid.Sky[at]) = ((Half)(place.Y - Breast), Byte(shadows[pixel * 4 + 2] / (255 * OpenSky)));
                if (!hasLamps) continue;
                probe.Clear();
                foreach (var lamp in lamps) if (Vector3.DistanceSquared(lamp.Position, place) < lamp.Range * lamp.Range) Add(lamp, place, probe);
                for (int i = 0; i < ProbeGrid.LampNumbers; i++) grid.Lamps[at * ProbeGrid.LampNumbers + i] = (Half)probe[i / 4][i % 4];
            }
        });
        return grid;
    }

    int Pixel(float metres, int side) => Math.Clamp((int)(metres / whole.Size.X * side), 0, side - 1);

    // Boxes round lamps that shine into each other; a lamp inside one of them makes it larger.
    List<(Vector3 Low, Vector3 High)> LitAreas() {
        var areas = new List<(Vector3 Low, Vector3 High)>();
        foreach (var lamp in lamps) {
            var (low, high) = (lamp.Position - new Vector3(lamp.Range + LampStep), lamp.Position + new Vector3(lamp.Range + LampStep));
            for (int i = 0; i < areas.Count; i++) {
                var other = areas[i];
                if (other.Low.X > high.X || other.High.X < low.X || other.Low.Z > high.Z || other.High.Z < low.Z) continue;
                (low, high) = (Vector3.Min(low, other.Low), Vector3.Max(high, other.High));
                areas.RemoveAt(i);
                i = -1;                                 // the larger one may meet others
            }
            areas.Add((low, high));
        }
        return areas;
    }

    // Over the ground, so that its own slope doesn't count as a hill.
    Vector3 Place(int side, int x, int z) {
        float east = whole.Min.X + (x + 0.5f) / side * whole.Size.X, north = whole.Min.Z + (z + 0.5f) / side * whole.Size.Z;
        return new(east, rays.Ground(east, north) + 0.4f, north);
    }

    (float From, float To) TimesAt(Vector3 place) => TimesOf(part => rays.IsOpen(place, sun.At(part)));

    /// <summary>The parts of the sun's way between which it is seen. Where no sun comes the end lies before the beginning.</summary>
    public static (float From, float To) TimesOf(Func<float, bool> isLit) {
        int first = 0, last = Places - 1;
        while (first < Places && !isLit((float)first / (Places - 1))) first++;
        if (first == Places) return (1.1f, -0.1f);
        while (!isLit((float)last / (Places - 1))) last--;
        return (first == 0 ? -0.1f : Between(first - 1, first), last == Places - 1 ? 1.1f : Between(last + 1, last));

        float Between(int dark, int lit) {
            float a = (float)dark / (Places - 1), b = (float)lit / (Places - 1);
            for (int i = 0; i < Halvings; i++) {
                float middle = (a + b) / 2;
                if (isLit(middle)) b = middle; else a = middle;
            }
            return (a + b) / 2;
        }
    }

    /// <summary>A time as a part of a byte, with a tenth to spare at both ends.</summary>
    public static float Stored(float time) => (time + 0.1f) / 1.2f;

    float[] SkyOf(int side) {
        var open = new float[side * side];
        Parallel.For(0, side, z => { for (int x = 0; x < side; x++) open[z * side + x] = SkyAt(Place(side, x, z)); });
        return open;
    }

    float SkyAt(Vector3 place) {
        int open = 0;
        foreach (var way in sky) if (rays.IsOpen(place, way)) open++;
        return (float)open / SkyRays;
    }

    static float Soft(float[] all, int side, int x, int z) {
        float sum = 0;
        for (int k = -1; k <= 1; k++) for (int i = -1; i <= 1; i++) sum += all[Math.Clamp(z + k, 0, side - 1) * side + Math.Clamp(x + i, 0, side - 1)];
        return sum / 9;
    }

    static byte Byte(float part) => (byte)MathF.Round(Math.Clamp(part, 0, 1) * 255);
    static byte TimeByte(float time) => Byte(Stored(time));
}
