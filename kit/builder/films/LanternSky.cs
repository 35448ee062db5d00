/*
 * Draws a looping panorama in which a column is a direction and a row an angle above or below the
 * horizon, which lies in the middle row. Make paints the motionless part once; Paint copies it for
 * each picture and adds the sea, boats, reflections and lanterns in that order, later ones
 * covering earlier ones. Small shapes go through Each, which asks a function for the colour at
 * points of a square. The still picture is shared by painters that run in parallel, so it must not
 * be written to after Still returns.
 */
using Engine.Maths;

namespace Builder;

/// <summary>A night on the water, all round: paper lanterns rise over the bay, and are seen again in the sea. It begins where it ends.</summary>
static class LanternSky {
    const int Rate = 10, Pictures = 160, Count = 46;
    const int Sky = 0, Sea = 80, Far = 130, Near = 131, Star = 132, Moon = 133, Window = 134, Sail = 135, Hull = 136;
    /// <summary>
    /// Glow, Shine and Rim each take Steps palette entries, so they must begin at least 12 apart:
    /// Glow ends at 151, Shine at 167, Rim at 179.
    /// </summary>
    const int Glow = 140, Shine = 156, Rim = 168, Steps = 12;

    // Where a lantern rises, how large it is, and when.
    static readonly (float Yaw, float Size, float Phase, float Top)[] lanterns = [.. Enumerable.Range(0, Count).Select(static i =>
        (Hash(i, 1) * MathF.Tau, 0.011f + 0.03f * MathF.Pow(Hash(i, 2), 2), Hash(i, 3), 0.5f + 0.7f * Hash(i, 4)))];
    /// <summary>
    /// Directions in radians, a full turn being about 6.28.
    /// </summary>
    static readonly float[] boats = [0.35f, 1.9f, 3.4f, 4.1f, 5.6f];

    /// <summary>Twice as wide as high: a row is a full turn.</summary>
    public static byte[] Make(int width) {
        byte[] still = Still(width);
        return FilmFile.Make(width, width / 2, Rate, Pictures, Colours(),
            (picture, pixels) => Paint(picture, pixels, width, still), static s => LanternFilm.MusicBox(s, 261.6f));
    }

    static float Hash(int a, int b) {
        // A fixed scramble, not a random source: the same pair gives the same number from 0 to 1,
        // so the scene is the same in each picture and each build. The second argument picks a
        // separate series for each use.
        uint h = (uint)a * 374761393 + (uint)b * 668265263;
        h = (h ^ h >> 13) * 1274126177;
        return (h ^ h >> 16) / (float)uint.MaxValue;
    }

    static (byte, byte, byte)[] Colours() {
        var all = new (byte, byte, byte)[256];
        void Set(int at, Colour c) => all[at] = ((byte)(c.R * 255), (byte)(c.G * 255), (byte)(c.B * 255));
        void Blend(int from, int count, params string[] through) {
            for (int i = 0; i < count; i++) {
                float at = i / (count - 1f) * (through.Length - 1);
                // The last step lands on the last colour, which has no right neighbour. With 5
                // colours, at is 4 there; left stays at 3 and the blend is full.
                int left = Math.Min((int)at, through.Length - 2);
                Set(from + i, Colour.Lerp(Colour.Parse(through[left]), Colour.Parse(through[left + 1]), at - left));
            }
        }
        Blend(Sky, 80, "#F0A07C", "#A8627E", "#4B4480", "#232A58", "#171C3E");
        Blend(Sea, 50, "#C08478", "#5C4A78", "#28305C", "#141A34");
        string[] things = ["#54406E", "#2C2748", "#FFE9D2", "#FFF3DC", "#FFB45A", "#E8CDB0", "#2A2030"];
        // The list must follow the order of the constants from Far (130) to Hull (136).
        for (int i = 0; i < things.Length; i++) Set(Far + i, Colour.Parse(things[i]));
        Blend(Glow, Steps, "#C8563C", "#FFB45A", "#FFF0C8");
        Blend(Shine, Steps, "#6A4260", "#E0885A");
        Blend(Rim, Steps, "#FFF3DC", "#2D3062");        // from the moon to the sky round it: a hard edge of pixels is a square with round corners
        return all;
    }

    // All that doesn't move: the sky with its stars, the hills with their windows.
    static byte[] Still(int width) {
        int height = width / 2;
        var pixels = new byte[width * height];
        for (int x = 0; x < width; x++) {
            float yaw = x * MathF.Tau / width;
            // Whole multiples of the yaw, so the hills meet where the picture's right edge joins
            // its left.
            float far = 0.07f + 0.035f * MathF.Sin(3 * yaw) + 0.02f * MathF.Sin(7 * yaw + 1);
            float near = 0.03f + 0.045f * MathF.Sin(2 * yaw + 2) + 0.012f * MathF.Sin(11 * yaw);
            for (int y = height / 2; y < height; y++) {
                float up = (y - height / 2) * MathF.PI / height;
                // The square root spends more colours near the horizon: a quarter of the way to
                // 1.3 radians already reaches step 40 of 80.
                pixels[y * width + x] = (byte)(up < near ? Near : up < far ? Far : Sky + Math.Min(79, (int)(MathF.Sqrt(up / 1.3f) * 80)));
            }
            // Dividing by 3 gives three neighbouring columns the same number, and so one window.
            // About one group in seven is lit, and only where the near hill is high enough to hold
            // it.
            if (near > 0.035f && Hash(x / 3, 9) > 0.86f) {
                int low = height / 2 + (int)((0.008f + (near - 0.015f) * Hash(x / 3, 10)) / MathF.PI * height);
                // Grows with the film: 4 rows at a width of 2048, none below 512.
                for (int y = 0; y < width / 512; y++) pixels[(low + y) * width + x] = Window;
            }
        }
        for (int i = 0; i < 900; i++) {
            // From 0.3 to 1.5 radians: above the hills, which reach at most 0.125, and short of
            // the top row.
            float up = 0.3f + 1.2f * Hash(i, 5);
            pixels[(height / 2 + (int)(up / MathF.PI * height)) * width + (int)(Hash(i, 6) * (width - 1))] = Star;
        }
        // Drawn after the stars, so that none shines through the moon. The outer fifth of the
        // radius runs through the Rim colours.
        Disc(pixels, width, 2.6f, 0.62f, 0.062f, static d => d < 0.8f ? Moon : Rim + (int)((d - 0.8f) * 5 * (Steps - 1)));
        return pixels;
    }

    static void Paint(int picture, byte[] pixels, int width, byte[] still) {
        float round = picture / (float)Pictures;
        int height = width / 2;
        // FilmFile hands the same buffer to later pictures, so the whole of it must be overwritten
        // or old lanterns would stay.
        still.CopyTo(pixels, 0);
        // Near the horizon waves are small and close together.
        for (int y = 0; y < height / 2; y++) {
            // far stands for distance over the water: large at the horizon, near 0 straight down.
            // The 0.02 keeps it below about 50.
            float down = (height / 2 - y) * MathF.PI / height, base0 = MathF.Sqrt(down / 1.5f) * 49, far = 1 / MathF.Tan(down + 0.02f);
            for (int x = 0; x < width; x++) {
                float yaw = x * MathF.Tau / width;
                float wave = MathF.Sin(far * 9 + 3 * MathF.Sin(5 * yaw + MathF.Tau * round) + MathF.Tau * 6 * round)
                    * MathF.Sin(23 * yaw - MathF.Tau * 2 * round + far);
                // Sea colours run from light to dark, so taking away 7 brightens a crest. The
                // clamp keeps both ends inside the 50 sea colours.
                pixels[y * width + x] = (byte)(Sea + Math.Clamp((int)(base0 - (wave > 0.55f ? 7 : 0)), 0, 49));
            }
        }
        foreach (float yaw in boats) Boat(pixels, width, yaw, 0.004f * MathF.Sin(MathF.Tau * 3 * round + yaw * 5));
        foreach (var (yaw, size, phase, top) in lanterns) {
            // A lantern grows during the first eighth of its way and shrinks during the last: at
            // 0.0625 it has half its size. It is down to nothing when way jumps from 1 to 0, which
            // hides the leap back to the water.
            float way = (phase + round) % 1, up = 0.02f + top * way, grown = size * Math.Min(1, Math.Min(way, 1 - way) * 8);
            float side = yaw + 0.06f * MathF.Sin(MathF.Tau * (round + phase) * 2);
            // Each draws at least one pixel to every side, so a vanishing lantern would otherwise
            // remain as a speck.
            if (grown < 0.002f) continue;
            Each(pixels, width, side, -up * 0.8f, grown * 0.8f, (x, y) => {       // broken up by the waves
                // The reflection narrows towards both ends; the floor of 0.05 avoids a division by
                // zero at y = 1 and -1.
                float across = MathF.Abs(x + 0.25f * MathF.Sin(y * 9 + MathF.Tau * 8 * round)) / MathF.Max(0.05f, 0.75f * (1 - y * y));
                return across > 1 || MathF.Sin(y * 14 + MathF.Tau * 5 * round) < -0.1f ? -1 : Shine + (int)((1 - across) * (Steps - 1));
            });
            Lantern(pixels, width, side, up, grown);
        }
    }

    // Wider above than below, brightest where the flame is.
    static void Lantern(byte[] pixels, int width, float yaw, float up, float size) => Each(pixels, width, yaw, up, size, (x, y) => {
        float wide = 0.62f + 0.16f * y;
        if (MathF.Abs(x) > wide || MathF.Abs(y) > 0.95f) return -1;
        // Within 0.35 of the flame the colour is held at the brightest step; at 1.35 it reaches
        // the darkest.
        float flame = MathF.Sqrt(x * x + (y + 0.55f) * (y + 0.55f));
        return Glow + Math.Clamp((int)((1.35f - flame) * (Steps - 1)), 0, Steps - 1);
    });

    static void Boat(byte[] pixels, int width, float yaw, float up) => Each(pixels, width, yaw, 0.045f + up, 0.07f, static (x, y) =>
        y is > -0.95f and < -0.7f && MathF.Abs(x) < 0.62f + (y + 0.8f) ? Hull
        : y > -0.62f && x > 0.03f && x < 0.55f * (0.95f - y) / 1.5f ? Sail
        : MathF.Abs(x) < 0.02f && y > -0.7f ? Hull
        : -1);

    static void Disc(byte[] pixels, int width, float yaw, float up, float size, Func<float, int> colour) =>
        Each(pixels, width, yaw, up, size, (x, y) => MathF.Sqrt(x * x + y * y) is <= 1 and var d ? colour(d) : -1);

    // Points of a small square in the film, from -1 to 1; below 0 is no colour.
    static void Each(byte[] pixels, int width, float yaw, float up, float size, Func<float, float, int> colour) {
        // Each row is a full turn, however short the circle really is at that height, so shapes
        // are widened by 1 / cos(up): twice at 60 degrees, at most five times.
        int height = width / 2, half = Math.Max(1, (int)(size / MathF.PI * height)), wide = (int)(half / MathF.Max(0.2f, MathF.Cos(up)));
        int left = (int)(yaw / MathF.Tau * width), low = height / 2 + (int)(up / MathF.PI * height);
        // Rows beyond the top or bottom are left out, while columns come round: at a width of
        // 1000, column 1003 is 3 and -2 is 998.
        for (int y = -half; y <= half; y++)
            for (int x = -wide; x <= wide; x++)
                if (low + y >= 0 && low + y < height && colour((float)x / wide, (float)y / half) is >= 0 and var found)
                    pixels[(low + y) * width + ((left + x) % width + width) % width] = (byte)found;
    }
}
