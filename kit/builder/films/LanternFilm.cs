/*
 * Draws a looping film as palette numbers and hands it to FilmFile together with the colours and a
 * tune. For each pixel Paint looks for the nearest wave, then hills or sky, and lays the boat over
 * what is behind the third wave. Movement depends on the part of the round that has passed and
 * makes whole turns in it, so the end meets the beginning. Pictures are painted in parallel: Paint
 * writes to the pixels it was given and otherwise reads fixed tables. LanternSky borrows MusicBox
 * for its own film.
 */
using Engine.Maths;

namespace Builder;

/// <summary>A shadow play of eight seconds that begins where it ends: a boat with a lantern sails by the evening sun.</summary>
static class LanternFilm {
    const int Width = 384, Height = 216;                // of the drawing, whatever the size of the film
    const int Rate = 12, Pictures = 96;
    /// <summary>
    /// Where each group begins in the palette. The gaps must hold what Colours blends in: Sky takes
    /// 0 to 99, Waves 104 to 108, Glow 120 to 219.
    /// </summary>
    const int Sky = 0, Sun = 100, Hills = 102, Waves = 104, Wood = 110, Sail = 111, Shade = 112, Light = 113, Foam = 114, Glow = 120;

    // Each wave: how high it lies, how much it moves, its length, how often it comes by in one round.
    static readonly (float Level, float Rise, float Length, int Rounds)[] waves = [
        (66, 2, 96, 1),
        (56, 3, 128, -2),
        (42, 4, 96, 2),
        (27, 5, 128, -3),
        (11, 6, 192, 3)
    ];
    /// <summary>
    /// Semitones above the deepest note. Sixteen at half a second make 8 seconds, as long as 96
    /// pictures at 12 a second, so the tune comes round with the film.
    /// </summary>
    static readonly float[] notes = [0, 4, 7, 12, 9, 7, 4, 7, 2, 5, 9, 14, 12, 9, 7, 4];

    /// <summary>The whole film, 16 to 9.</summary>
    public static byte[] Make(int width) =>
        FilmFile.Make(width, width * 9 / 16, Rate, Pictures, Colours(),
            (picture, pixels) => Paint(picture, pixels, width), static s => MusicBox(s, 392));

    static (byte Red, byte Green, byte Blue)[] Colours() {
        var all = new (byte, byte, byte)[256];
        void Set(int at, Colour c) => all[at] = ((byte)(c.R * 255), (byte)(c.G * 255), (byte)(c.B * 255));
        void Blend(int from, int count, string a, string b) {
            // Dividing by count - 1 lets the last step reach the second colour exactly; count must
            // be at least 2.
            for (int i = 0; i < count; i++) Set(from + i, Colour.Lerp(Colour.Parse(a), Colour.Parse(b), i / (count - 1f)));
        }
        Blend(Sky, 50, "#FFD2A1", "#E58A6A");
        Blend(Sky + 50, 50, "#E58A6A", "#3B3A6E");
        Blend(Sun, 2, "#FFF0C8", "#FFE2AE");
        Blend(Hills, 2, "#8A5F7A", "#5E4668");
        Blend(Waves, waves.Length, "#B0675F", "#1C2333");
        string[] things = ["#2A2030", "#F4E3C8", "#C9A58C", "#FFE9A8", "#FFD2A1"];
        for (int i = 0; i < things.Length; i++) Set(Wood + i, Colour.Parse(things[i]));
        Blend(Glow, 100, "#FFB45A", "#FFE9B0");
        return all;
    }

    static float WaveAt(int number, float x, float round) {
        var (level, rise, length, rounds) = waves[number];
        // A whole number of rounds brings the wave back to its start. Positive ones move it left,
        // negative ones right.
        float along = MathF.Tau * (x / length + rounds * round);
        return level + rise * MathF.Sin(along) + rise * 0.4f * MathF.Sin(2 * along + 1);
    }

    static void Paint(int picture, byte[] pixels, int width) {
        // Drawing units per pixel: a film 768 wide has steps of 0.5, so shapes keep their
        // proportions at other sizes.
        float step = (float)Width / width;
        float round = picture / (float)Pictures, turn = MathF.Tau * round;
        const float boatX = 150;
        // The boat rides the second wave and rocks twice in a round, by at most 0.07 radians.
        float boatY = WaveAt(1, boatX, round) + 4;
        var (sin, cos) = MathF.SinCos(0.07f * MathF.Sin(2 * turn));
        Span<float> tops = stackalloc float[waves.Length];
        for (int column = 0; column < width; column++) {
            float x = column * step;
            float far = 84 + 16 * MathF.Sin(x * MathF.Tau / 384 + turn) + 6 * MathF.Sin(x * MathF.Tau / 96 + 4 * turn);
            float near = 70 + 14 * MathF.Sin(x * MathF.Tau / 192 + 4 * turn + 2);
            for (int w = 0; w < waves.Length; w++) tops[w] = WaveAt(w, x, round);
            for (int row = 0; row < width * 9 / 16; row++) {
                float y = row * step;
                // The waves are listed from far to near, so the search starts at the last and
                // stops at the first that reaches this height. With tops at 66, 56, 42, 27 and 11,
                // a y of 50 passes three and stops at wave 1; -1 means above them all.
                int wave = waves.Length - 1;
                while (wave >= 0 && y > tops[wave]) wave--;
                int colour = wave >= 0 ? Waves + wave : y < near ? Hills + 1 : y < far ? Hills : SkyAt(x, y);
                if (wave >= 0 && tops[wave] - y < 1.2f) colour = wave < 2 ? Foam : colour;
                // Turns the point back by the boat's tilt, so that Boat can test an upright shape.
                // Waves 2 and nearer hide the hull.
                if (wave < 2 && Boat((x - boatX) * cos + (y - boatY) * sin, (y - boatY) * cos - (x - boatX) * sin) is var thing and >= 0) colour = thing;
                pixels[row * width + column] = (byte)colour;
            }
        }
    }

    static int SkyAt(float x, float y) {
        float toSun = MathF.Sqrt((x - 262) * (x - 262) + (y - 122) * (y - 122));
        // The distance to the middle of the sun decides first; the rest is a band by height, made
        // wavy by up to 6 steps and clamped to the 100 sky colours.
        return toSun < 27 ? Sun : toSun < 31 ? Sun + 1 : Sky + Math.Clamp((int)((y - 64) * 0.66f + 6 * MathF.Sin(x * 0.02f + y * 0.05f)), 0, 99);
    }

    // From the middle of its deck, in points of the picture; below 0: not the boat.
    static int Boat(float x, float y) {
        // The lantern is tested before the hull, mast and sails, so it covers them. Its halo runs
        // from 11 units inwards to 7, which gives at most Glow + 80.
        float toLight = MathF.Sqrt((x + 44) * (x + 44) + (y - 20) * (y - 20));
        if (toLight < 7) return Light;
        if (toLight < 11) return Glow + (int)((11 - toLight) * 20);
        if (y is > -14 and <= 3 && MathF.Abs(x) < 40 + y * 0.9f + (y > 0 ? 2 : 0)) return Wood;
        if (MathF.Abs(x) < 1.3f && y is > 0 and < 96) return Wood;
        if (MathF.Abs(x + 44) < 0.9f && y is > 0 and < 32) return Wood;
        // A triangle 46 wide at the foot and 0 at the top, with a bulge of up to 5. Its 82 units
        // of height fall into six stripes of 13.7.
        if (y is > 10 and < 92 && x > 2 && x < 2 + 46 * (1 - (y - 10) / 82) + 5 * MathF.Sin((y - 10) / 82 * MathF.PI))
            return (int)((y - 10) / 13.7f) % 2 == 0 ? Sail : Shade;
        if (y is > 12 and < 80 && x < -2 && x > -2 - 27 * (1 - (y - 12) / 68)) return Shade;
        return -1;
    }

    // A music box: every half second another note, and each fades for two.
    public static short MusicBox(int sample, float deepest) {
        float time = sample / (float)FilmFile.SampleRate, sum = 0;
        // Adds the current note and the three before it: at 1.2 seconds they have sounded for 0.2,
        // 0.7, 1.2 and 1.7. A note is dropped after two seconds, when it has faded to under 0.2
        // percent.
        for (int i = (int)(time * 2), back = 0; back < 4; back++) {
            // The double remainder keeps the index from falling below 0: at the start, -3 becomes
            // 13, so the end of the tune still rings when the film begins again.
            float since = time - (i - back) * 0.5f, pitch = deepest * MathF.Pow(2, notes[((i - back) % notes.Length + notes.Length) % notes.Length] / 12);
            sum += MathF.Exp(-since * 3.2f) * (MathF.Sin(MathF.Tau * pitch * since) + 0.3f * MathF.Sin(MathF.Tau * pitch * 3 * since) * MathF.Exp(-since * 6));
        }
        // The four notes together stay under 1.63, so the sample stays under 9000, well inside a
        // short.
        return (short)(sum * 5500);
    }
}
